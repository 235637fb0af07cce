// Signing in through an office platform. The platforms' own pages are played by a small page of this server, where one
// picks whom to be.
import { randomUUID } from 'node:crypto'
import type { PageResult } from '../../../src/api/client.ts'
import type {
  ImBinding,
  ImCallbackResult,
  ImConfigForm,
  ImMemberRow,
  ImPlatformConfig,
  ImProvider,
  ImSyncResult,
} from '../../../src/api/system/im.ts'
import { showUser, signIn, users, type User } from '../../access.ts'
import { FileAnswer, Refusal } from '../../answers.ts'
import { moment, now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { passwordOf } from '../../passwords.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { publicConfig } from '../../settings.ts'
import { defineState, defineTable, type Row } from '../../state.ts'
import { settingsGroup } from './menuGroups.ts'

type Platform = ImProvider['platform']

const names: Record<Platform, [zh: string, en: string]> = {
  DINGTALK: ['钉钉', 'DingTalk'],
  WECOM: ['企业微信', 'WeCom'],
  FEISHU: ['飞书', 'Feishu'],
}

/**
 * What is stored for a platform: the form's fields with both secrets, plus the outcome of the last
 * synchronization. The request to clear the robot secret is an instruction and is not kept.
 */
type Settings = Omit<ImConfigForm, 'clearRobotSecret'> &
  Pick<ImPlatformConfig, 'lastSyncTime' | 'lastSyncResult'>

/**
 * Ties one user to one account on one platform. The bind function keeps both sides unique within a
 * platform.
 */
interface Binding extends Row {
  platform: Platform
  userId: number
  imUserId: string
  imName: string
  bindTime: string
}

/** A visit to a platform's page, by the `state` that comes back from it. */
interface Visit {
  platform: Platform
  /** Where it began, by the browser's cookie: in another one, a link that comes back would sign people in as somebody else. */
  browser: string
  /**
   * Handed back to the client after a sign-in; null when the visit named no target or is for
   * binding.
   */
  redirect: string | null
  /** Whose account is being bound; a sign-in has none. */
  binding?: User
}

const settings = defineState((): Settings[] =>
  (['DINGTALK', 'WECOM', 'FEISHU'] as const).map((platform) => {
    // Feishu starts switched off and without credentials, so it cannot be enabled until an app
    // secret is entered.
    const enabled = platform !== 'FEISHU'
    return {
      platform,
      enabled,
      corpId: enabled ? 'demo-corp' : '',
      appKey: enabled ? 'demo-app' : '',
      agentId: enabled ? '1000002' : '',
      appSecret: enabled ? 'demo-secret' : '',
      homeUrl: '',
      loginEnabled: true,
      messageEnabled: true,
      syncCreate: false,
      robotWebhook: '',
      robotSecret: '',
      robotCategories: '',
      lastSyncTime: null,
      lastSyncResult: null,
    }
  }),
)

const COOKIE = 'im_browser'
/**
 * Finds the cookie at the start of the header or after "; ", so a longer name that merely ends the
 * same way does not match. Gives undefined when the cookie or the whole header is absent.
 */
const browserOf = ({ headers }: Call['request']): string | undefined =>
  new RegExp(`(?:^|; )${COOKIE}=([^;]+)`).exec(headers.cookie ?? '')?.[1]

/**
 * The account id on the platform follows from the username. The page sends it as the code, and the
 * callback finds the person by computing it again, so both must use this function.
 */
const memberId = (user: User) => `member-${user.username}`
/**
 * Users without a department are left out of sign-in, synchronization and the binding list.
 */
const isStaff = (user: User) => user.deptId !== null

/**
 * Leaves every third id unbound, so that synchronization has something to do: staff with ids 1, 2,
 * 4 and 5 start bound to DingTalk, 3 and 6 do not.
 */
const bindings = defineTable<Binding>((db) =>
  db(users)
    .rows.filter((user) => isStaff(user) && user.id % 3 !== 0)
    .map((user) => ({
      platform: 'DINGTALK',
      userId: user.id,
      imUserId: memberId(user),
      imName: user.nickname,
      bindTime: moment(-90),
    })),
)

/**
 * An entry is added when a visit starts and removed by the callback; the page in between only
 * reads it.
 */
const visits = defineState(() => new Map<string, Visit>(), { lasting: true })

export default defineModule({
  name: 'system',
  menus: {
    '/system': [
      settingsGroup({
        id: 350,
        name: ['办公平台对接', 'Office Platforms'],
        path: 'im',
        component: 'system/im/index',
        icon: 'ApiOutlined',
        perms: 'sys:im:list',
        buttons: {
          'sys:im:edit': ['修改平台设置', 'Edit platform settings'],
          'sys:im:sync': ['同步与绑定成员', 'Synchronize and bind members'],
        },
      }),
    ],
  },

  routes({ db, get, post, put, del }) {
    const open = { open: true }
    const editing = { perm: 'sys:im:edit' }
    const syncing = { perm: 'sys:im:sync' }

    // Refuses an unknown platform and a disabled one with the same message, so callers can rely on
    // getting enabled settings.
    function platformOf(call: Pick<Call, 'params'>): Settings {
      const found = db(settings).find((each) => each.platform === call.params.platform)
      if (!found?.enabled) throw new Refusal('该平台未启用', 'The platform is not enabled')
      return found
    }
    /** The stand-in for the platforms lets anybody be anybody, so it is there only where the demo accounts are. */
    const canSignIn = ({ enabled, loginEnabled }: Settings) =>
      enabled && loginEnabled && publicConfig(db).showDemoAccount
    // Records where the visit began and returns the address of the platform's page. The random
    // state ties the three steps together: this one, the page and the callback.
    function startVisit({ request, reply }: Call, visit: Omit<Visit, 'browser'>): string {
      const state = randomUUID()
      // An existing cookie is reused, so a second visit started in another tab does not invalidate
      // the first.
      const browser = browserOf(request) ?? randomUUID()
      // Page scripts cannot read the cookie, and the browser sends it only to paths under /api.
      // The callback compares it with the value stored in the visit.
      reply.header('set-cookie', `${COOKIE}=${browser}; Path=/api; HttpOnly; SameSite=Lax`)
      db(visits).set(state, { ...visit, browser })
      return `/api/auth/im/${visit.platform}/page?state=${state}`
    }
    // Collects the rows that clash on either side: the user's own binding on this platform, and
    // whoever holds that account. If user 5 moves from account A to B, the row for A is replaced;
    // if B belongs to user 7, the call is refused.
    function bind(userId: number, platform: Platform, imUserId: string, imName: string) {
      const taken = db(bindings).rows.filter(
        (each) => each.platform === platform && (each.userId === userId || each.imUserId === imUserId),
      )
      // Must come before the removal, or a refused binding would already have deleted the user's
      // present one.
      if (taken.some((each) => each.userId !== userId)) {
        throw new Refusal('该平台账号已绑定其他用户', 'That account is bound to another user')
      }
      db(bindings).remove(taken.map((each) => each.id))
      db(bindings).insert({ platform, userId, imUserId, imName, bindTime: now() })
    }

    get<ImProvider[]>(
      '/auth/im/providers',
      () =>
        db(settings)
          .filter(canSignIn)
          .map(({ platform }) => ({ platform })),
      open,
    )
    get<string>(
      '/auth/im/:platform/authorize',
      (call) => {
        const found = platformOf(call)
        // An enabled platform may still be closed to sign-in, so this is asked separately from the
        // lookup above.
        if (!canSignIn(found)) throw new Refusal('未开放平台登录', 'Platform sign-in is off')
        const { agreements } = publicConfig(db, undefined, call.request.headers['user-agent'])
        // Applies only when the configuration has agreements. The version sent must equal the
        // current one, so consent to an earlier text is not enough.
        if (agreements && call.query.agreementVersion !== agreements.version) {
          throw new Refusal('请先阅读并同意用户协议和隐私政策', 'Please agree to the agreements first')
        }
        return startVisit(call, { platform: found.platform, redirect: call.query.redirect ?? null })
      },
      open,
    )
    get(
      '/auth/im/:platform/page',
      (call) => {
        const { platform } = platformOf(call)
        const state = call.query.state ?? ''
        // The visit is read but not removed, so the page can be reloaded before somebody is
        // picked.
        const visit = db(visits).get(state)
        if (!visit) throw new Refusal('链接已失效', 'The link has expired')
        // When an account is being bound, the page offers just that user. For a sign-in it lists
        // the first twelve staff members.
        const members = visit.binding ? [visit.binding] : db(users).rows.filter(isStaff).slice(0, 12)
        return new FileAnswer(platformPage(call, names[platform], members, state), 'text/html; charset=utf-8')
      },
      open,
    )
    post<ImCallbackResult, { code?: string; state?: string }>(
      '/auth/im/callback',
      ({ body, request }) => {
        const visit = db(visits).get(body.state ?? '')
        // Removed before anything is verified, so a state works once, even if the attempt then
        // fails. Going back to the page with it gives the message about an expired link.
        db(visits).delete(body.state ?? '')
        // The code is compared with the computed account ids of the staff; an absent one matches
        // nobody.
        const member = db(users).rows.find((user) => isStaff(user) && memberId(user) === body.code)
        // The visit must exist, the code must name a member and the browser must be the one that
        // started. All three failures get one message, which does not tell them apart.
        if (!visit || !member || visit.browser !== browserOf(request))
          throw new Refusal('授权已失效，请重新登录', 'The authorization has expired')
        const { platform, redirect, binding } = visit
        // The route is open and knows no signed-in user, so the account to bind comes from the
        // visit that the user started. This branch returns no token.
        if (binding) {
          bind(binding.id, platform, memberId(member), member.nickname)
          return { platform, bind: true }
        }
        // Being a known member is not enough to sign in: the account must also be bound on this
        // platform, and to a user whose status is 1.
        const bound = db(bindings).rows.find(
          (each) => each.platform === platform && each.imUserId === body.code,
        )
        const user = db(users).find(bound?.userId)
        if (!user || user.status !== 1) {
          throw new Refusal('该平台账号尚未绑定系统用户', 'That account is not bound to a user')
        }
        // The token is issued last, after every refusal above. The client also learns whether the
        // password has expired and where to go next.
        const token = signIn(db, user.id, request.ip, request.headers['user-agent'])
        return { platform, bind: false, token, passwordExpired: passwordOf(db, user.id)?.expired, redirect }
      },
      open,
    )

    get<ImBinding[]>('/system/im/mine', ({ user }) =>
      db(settings)
        .filter((each) => each.enabled && each.loginEnabled)
        .map(({ platform }) => {
          // One entry per platform open to sign-in, bound or not. Spreading a missing binding adds
          // no fields, so an unbound platform carries just its name and the flag.
          const mine = db(bindings).rows.find((each) => each.platform === platform && each.userId === user.id)
          return { platform, bound: Boolean(mine), ...mine }
        }),
    )
    // Starts the same round trip as a sign-in, but with the current user in the visit, which makes
    // the callback bind instead of signing in.
    get<string>('/system/im/mine/:platform/bind-url', (call) =>
      startVisit(call, { platform: platformOf(call).platform, redirect: null, binding: call.user }),
    )
    del('/system/im/mine/:platform', ({ user, params }) => {
      // Limited to the user's own rows, so nobody can undo another person's binding here. With no
      // match the removal gets an empty list.
      const mine = db(bindings).rows.filter(
        (each) => each.platform === params.platform && each.userId === user.id,
      )
      db(bindings).remove(mine.map((each) => each.id))
    })

    get<ImPlatformConfig[]>(
      '/system/im/config',
      ({ request }) => {
        const origin = `${request.protocol}://${request.host}`
        // Both secrets are taken out before the rest is spread; the client is told only whether
        // each is set. The addresses use the configured home address, or the request's own origin
        // when that is empty.
        return db(settings).map(({ appSecret, robotSecret, ...shown }) => ({
          ...shown,
          appSecretSet: Boolean(appSecret),
          robotSecretSet: Boolean(robotSecret),
          callbackUrl: `${shown.homeUrl || origin}/im-callback`,
          entryUrl: `${shown.homeUrl || origin}/im-login?platform=${shown.platform}`,
        }))
      },
      { perm: 'sys:im:list' },
    )
    put<void, ImConfigForm>(
      '/system/im/config',
      ({ body }) => {
        // The secrets and the clearing flag are split off, so that spreading the remaining values
        // cannot overwrite a saved secret with an empty one.
        const { clearRobotSecret, appSecret, robotSecret, ...values } = body
        const saved = db(settings).find((each) => each.platform === body.platform)
        if (!saved) throw new Refusal('未知平台', 'Unknown platform')
        // An empty app secret in the form means "unchanged", as the form is never given the stored
        // one.
        const next = { ...saved, ...values, appSecret: appSecret || saved.appSecret }
        // Tested on the merged copy before anything is assigned, so a refused form leaves the
        // saved settings as they were.
        if (next.enabled && !next.appSecret) throw new Refusal('请填写应用凭证', 'Enter the credentials')
        // Assigned in place, since the object belongs to the stored list. Clearing wins over a
        // newly typed robot secret; otherwise an empty one keeps what is saved.
        Object.assign(saved, next, { robotSecret: clearRobotSecret ? '' : robotSecret || saved.robotSecret })
      },
      editing,
    )
    // Passes for any enabled platform and contacts nothing; a disabled one is refused by the
    // lookup.
    post<string>(
      '/system/im/:platform/verify',
      (call) =>
        call.say('连接正常', 'The connection works') + ` · ${call.say(...names[platformOf(call).platform])}`,
      editing,
    )
    post(
      '/system/im/:platform/robot-test',
      (call) => {
        if (!platformOf(call).robotWebhook)
          throw new Refusal('请先保存机器人地址', 'Save the robot address first')
      },
      editing,
    )
    post<ImSyncResult>(
      '/system/im/:platform/sync',
      (call) => {
        const saved = platformOf(call)
        const members = db(users).rows.filter(isStaff)
        // Only staff without a binding on this platform are taken, so running it again does not
        // touch existing bindings or their times.
        const unbound = members.filter(
          (user) =>
            !db(bindings).rows.some((each) => each.platform === saved.platform && each.userId === user.id),
        )
        for (const user of unbound) bind(user.id, saved.platform, memberId(user), user.nickname)
        saved.lastSyncTime = now()
        saved.lastSyncResult = call.say(`新绑定 ${unbound.length} 人`, `${unbound.length} newly bound`)
        // The counts come from the list made before binding. With 10 staff members of whom 7 were
        // bound, it reports 3 matched and 7 already bound. No users or departments are created.
        return {
          memberTotal: members.length,
          matched: unbound.length,
          created: 0,
          alreadyBound: members.length - unbound.length,
          deptCreated: 0,
          warning: '',
          unmatchedCount: 0,
          unmatched: [],
        }
      },
      syncing,
    )
    get<PageResult<ImMemberRow>>(
      '/system/im/bindings',
      ({ query }) => {
        // One row for each staff member, bound or not, with the binding looked up for the platform
        // in the query.
        const rows = db(users)
          .rows.filter(isStaff)
          .map((user) => {
            const { username, nickname, phone, deptName } = showUser(db, user)
            const bound = db(bindings).rows.find(
              (each) => each.platform === query.platform && each.userId === user.id,
            )
            // The empty object lets an unbound user pass through with undefined fields. The filter
            // below relies on that: a missing binding id counts as not bound, and the flag is
            // compared as the text "true" or "false".
            const { id: bindingId, imUserId, imName, bindTime } = bound ?? {}
            return {
              userId: user.id,
              username,
              nickname,
              phone,
              deptName,
              bindingId,
              imUserId,
              imName,
              bindTime,
            }
          })
          .filter((row) => !query.bound || String(row.bindingId !== undefined) === query.bound)
          .filter((row) => isFound(query.keyword, row.username, row.nickname, row.phone))
        // Cut into pages after both filters, so a page is not left short by rows that were
        // filtered out.
        return toPage(rows, query)
      },
      { perm: 'sys:im:list' },
    )
    post<void, { userId: number; platform: Platform; imUserId: string }>(
      '/system/im/bindings',
      ({ body }) => {
        // Spaces alone count as empty, and the id is stored trimmed, so the comparison for
        // duplicates is not misled by stray blanks.
        if (!body.imUserId?.trim()) throw new Refusal('请填写平台账号', 'Enter the platform account')
        bind(body.userId, body.platform, body.imUserId.trim(), db(users).get(body.userId).nickname)
      },
      syncing,
    )
    del('/system/im/bindings/:id', ({ id }) => db(bindings).remove([db(bindings).get(id).id]), syncing)
  },
})

/**
 * Builds the page that plays the platform. Each link leads to the client's callback address with
 * the member's code and the visit's state, the two values that the callback route expects back.
 */
function platformPage({ say }: Call, name: [string, string], members: User[], state: string): string {
  const links = members.map((user) => {
    // Encodes both values for the address, so a username with special characters does not break
    // the link.
    const query = new URLSearchParams({ code: memberId(user), state })
    // Nicknames go into the markup as text, so the characters that would start a tag or an entity
    // are taken out.
    return `<a href="/im-callback?${query}">${user.nickname.replace(/[&<>]/g, '')}</a>`
  })
  return `<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${say(...name)}</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.6 system-ui, sans-serif }
  body { max-width: 420px; margin: 12vh auto; padding: 0 16px }
  a { display: block; padding: 10px 16px; margin: 8px 0; border: 1px solid #8886; border-radius: 8px;
      color: inherit; text-decoration: none }
  a:hover, a:focus { border-color: #1677ff }
</style>
<h1>${say(...name)}</h1>
<p>${say('演示环境不连接真实平台，请选择授权的成员：', 'The demo contacts no real platform. Choose who signs in:')}</p>
${links.join('\n')}`
}

/*
 * Signs users in and out and tells the client who they are, what they may do and which menus they
 * see. A visitor reads the public settings, fetches a captcha if one is needed, and posts the
 * login form, which is checked step by step until a session token is issued. The captcha codes and
 * the names that failed last are kept between requests, so the captcha route must have run before
 * a login that needs its code. Once signed in, the info and menu routes answer from the user's
 * roles, and logout deletes the session behind the token.
 */
import { randomInt, randomUUID } from 'node:crypto'
import type { Captcha, LoginForm, LoginResult, SystemConfig, UserInfo } from '../../src/api/system/auth.ts'
import type { MenuRecord } from '../../src/utils/layout/menus.ts'
import { menusOf, permsOf, rolesOf, sessions, signIn, tokenOf, users, type MenuRow } from '../access.ts'
import { Refusal } from '../answers.ts'
import { now } from '../clock.ts'
import { defineModule, type Call } from '../module.ts'
import { passwordOf } from '../passwords.ts'
import { publicConfig, TENANT_NAME } from '../settings.ts'
import { defineState, type Database } from '../state.ts'
import { PLATFORM_TENANT, tenants } from '../tenants.ts'
import { chatOffer } from './system/chat.ts'

/**
 * Maps a captcha's id to the code drawn in its picture. An entry goes as soon as a login tries it.
 */
const captchas = defineState(() => new Map<string, string>(), { lasting: true })
/** User names whose last sign-in failed. */
const failures = defineState(() => new Set<string>(), { lasting: true })

export default defineModule({
  name: 'auth',
  partners: true,
  tenants: true,
  // The routes marked open are those needed before there is a token: settings, captcha and login.
  routes({ get, post, db }) {
    get<SystemConfig>(
      '/auth/config',
      ({ say, request }) => publicConfig(db, say, request.headers['user-agent']),
      { open: true },
    )

    get<Captcha>(
      '/auth/captcha',
      () => {
        const captchaId = randomUUID()
        // The alphabet has 31 characters, matching randomInt(31), which gives 0 to 30. I, L, O, 0
        // and 1 are left out because they are easily confused in a picture. Changing the string
        // means changing the number as well.
        const code = Array.from({ length: 4 }, () => 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'[randomInt(31)]).join(
          '',
        )
        db(captchas).set(captchaId, code)
        return { captchaId, image: drawCaptcha(code) }
      },
      { open: true },
    )

    post<LoginResult, LoginForm>('/auth/login', ({ body, request }) => login(db, body, request), {
      open: true,
    })

    post('/auth/logout', ({ request }) => {
      db(sessions).delete(tokenOf(request))
    })

    // Chat is offered only while it is switched on, and only to users of the platform tenant who
    // belong to neither a supplier nor a customer.
    get<UserInfo>('/auth/info', ({ user }) => {
      const mine = rolesOf(db, user)
      return {
        user,
        chatAvailable:
          db(chatOffer).open && user.tenantId === PLATFORM_TENANT && !user.supplierId && !user.customerId,
        roles: mine.map((role) => role.code),
        roleNames: mine.map((role) => role.name),
        perms: permsOf(db, user),
        tenantName: db(tenants).get(user.tenantId).name,
      }
    })

    // Rows of type F are taken out before the tree is built, so they never show up as children.
    get<MenuRecord[]>('/auth/menus', ({ user, say }) => {
      const rows = menusOf(db, user).filter((menu) => menu.type !== 'F')
      return menuTree(rows, say)
    })
  },
})

/**
 * The order of the checks matters: captcha, tenant, agreement, password, and only then whether the
 * account or tenant is active. Someone without the right password therefore isn't told that an
 * account is disabled. Only a wrong name or password is remembered as a failure.
 */
function login(db: Database, form: LoginForm, request: Call['request']): LoginResult {
  const config = publicConfig(db, undefined, request.headers['user-agent'])
  const username = String(form.username ?? '').trim()

  // In AFTER_FAILURE mode a single failed attempt is enough to ask this name for a captcha, until
  // it signs in.
  const needsCaptcha =
    config.captchaMode === 'ALWAYS' || (config.captchaMode === 'AFTER_FAILURE' && db(failures).has(username))
  // The code is deleted before it is compared, so each captcha serves one attempt, right or wrong,
  // and the next attempt needs a new one. What was typed is trimmed and upper-cased: "ab3k "
  // matches AB3K.
  if (needsCaptcha) {
    const code = db(captchas).get(form.captchaId ?? '')
    db(captchas).delete(form.captchaId ?? '')
    if (!code || code !== form.captchaCode?.trim().toUpperCase()) {
      throw new Refusal('验证码错误或已失效', 'The captcha is wrong or has expired')
    }
  }
  const tenantName = form.tenantName?.trim()
  // The configured tenant name leads to the platform tenant by its id, whatever name its row
  // bears. Other names are compared with the row's trimmed name.
  const named = db(tenants).rows.find(({ id, name }) =>
    tenantName === TENANT_NAME ? id === PLATFORM_TENANT : name.trim() === tenantName,
  )
  if (config.tenantEnabled && !named) {
    throw new Refusal('租户不存在', 'There is no such tenant')
  }
  // Consent holds for one version: when the settings move on to another, the form must carry that
  // one.
  if (config.agreements && form.agreementVersion !== config.agreements.version) {
    throw new Refusal(
      '请先阅读并同意用户协议和隐私政策',
      'Please agree to the user agreement and the privacy policy',
    )
  }

  // The name may be a username or a phone number. With tenants enabled, only users of the named
  // tenant are searched; otherwise the first match among all users is taken.
  const user = db(users)
    .rows.filter(({ tenantId }) => !config.tenantEnabled || tenantId === named?.id)
    .find((each) => each.username === username || each.phone === username)
  const password = user && passwordOf(db, user.id)
  // An unknown user, a missing password and a wrong one get the same answer, so the reply doesn't
  // tell which it was.
  if (!user || !password || password.text !== form.password) {
    db(failures).add(username)
    throw new Refusal('用户名或密码错误', 'Wrong username or password')
  }
  if (user.status !== 1) throw new Refusal('账号已停用，请联系管理员', 'The account is disabled')
  // Looks at the user's own tenant, since no tenant need be named when tenants are switched off. A
  // tenant without an expiry time doesn't expire; one whose time equals the present moment already
  // has.
  const { status, expireTime } = db(tenants).get(user.tenantId)
  if (status !== 1) throw new Refusal('租户已停用', 'The tenant is disabled')
  if (expireTime && expireTime <= now()) throw new Refusal('租户已到期', 'The tenant has expired')
  // Reached only when all checks have passed, so a correct password on a disabled account doesn't
  // clear its failure.
  db(failures).delete(username)
  // An expired password doesn't stop the sign-in. The result carries the flag and leaves the next
  // step to the client.
  const token = signIn(db, user.id, request.ip, request.headers['user-agent'])
  return { token, passwordExpired: password.expired }
}

/** The rows as a tree, in their order; rows without a parent among them are left out. */
export function menuTree(rows: MenuRow[], say: Call['say'], parentId = 0): (MenuRecord & MenuRow)[] {
  // Starts at parent 0 and calls itself for each row found. A row whose parent was filtered out is
  // never reached, nor is anything below it.
  return rows
    .filter((menu) => menu.parentId === parentId)
    .toSorted((a, b) => a.sort - b.sort)
    .map((menu) => {
      const children = menuTree(rows, say, menu.id)
      const { given, ...shown } = menu
      // A name that differs from the first given one was changed, and is shown as it stands in
      // either language; otherwise the given pair is translated. A row without given names counts
      // as renamed, so the branch with given! runs only when there is a pair.
      const renamed = menu.name !== given?.[0]
      const name = renamed ? menu.name : say(...given!)
      // Spreading 0 adds nothing, so a menu without children has no children field at all instead
      // of an empty list.
      return { ...shown, name, renamed, ...(children.length && { children }) }
    })
}

/**
 * The lines come before the letters in the SVG, so the letters are painted on top of them.
 */
function drawCaptcha(code: string): string {
  const letters = [...code].map((letter, index) => {
    // The four letters start at x 18, 44, 70 and 96, which fits the width of 120. Their height
    // varies from 28 to 33 and their turn from -25 to 24 degrees. A longer code would need a wider
    // picture.
    const [x, y, turn] = [18 + index * 26, 28 + randomInt(6), randomInt(50) - 25]
    return `<text x="${x}" y="${y}" transform="rotate(${turn} ${x} ${y})" fill="hsl(${randomInt(360)} 60% 35%)">${letter}</text>`
  })
  const lines = Array.from(
    { length: 5 },
    () =>
      `<path d="M0 ${randomInt(40)} Q60 ${randomInt(40)} 120 ${randomInt(40)}" stroke="hsl(${randomInt(360)} 50% 70%)"/>`,
  )
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="120" height="40" font-family="monospace" font-size="26" font-weight="bold" fill="none"><rect width="120" height="40" fill="#f4f6f8"/>${lines.join('')}${letters.join('')}</svg>`
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`
}

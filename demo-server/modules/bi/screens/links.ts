// The big screens, and the links by which a display shows some of them without signing in.
import { randomBytes } from 'node:crypto'
import type { ScreenData, SharedScreenSet } from '../../../../src/api/bi/screen.ts'
import type { ScreenShareLink, ScreenSharePayload } from '../../../../src/api/bi/screenShare.ts'
import type { ScreenKey } from '../../../../src/enums.ts'
import { Refusal } from '../../../answers.ts'
import { day, now } from '../../../clock.ts'
import { defineModule, type Call } from '../../../module.ts'
import { companyName } from '../../../people.ts'
import { defineTable } from '../../../state.ts'
import { workCenters } from '../../mes/plant.ts'
import { factoryScreen, progressScreen } from './production.ts'
import { qualityScreen } from './quality.ts'
import { salesScreen } from './sales.ts'
import { warehouseScreen } from './warehouse.ts'

/**
 * The single list of screens: the routes, the check of a link's choice and the first seeded link
 * are driven by its keys. A work centre that isn't given means the whole plant.
 */
const SCREENS: Record<ScreenKey, (call: Call, workCenterId?: number) => ScreenData> = {
  FACTORY: ({ db }, workCenterId) => factoryScreen(db, workCenterId),
  PROGRESS: ({ db }, workCenterId) => progressScreen(db, workCenterId),
  WAREHOUSE: warehouseScreen,
  SALES: ({ db }) => salesScreen(db),
  QUALITY: ({ db }) => qualityScreen(db),
}
const SHARING = { perm: 'bi:screen:share' }

/**
 * Sixteen random bytes, written as 32 hex digits. Visitors don't sign in, so the token is all that
 * identifies a link and must not be predictable.
 */
const newToken = () => randomBytes(16).toString('hex')

/**
 * The defaults stand before the spread of each entry, so an entry's own values win over them.
 * Screens are kept as one comma-separated string, which the routes split again.
 */
export const screenLinks = defineTable<ScreenShareLink>(() =>
  [
    { name: '大厅展示屏', screens: Object.keys(SCREENS).join() },
    { name: '总装线电视', screens: 'FACTORY,PROGRESS', intervalSeconds: 30, workCenterId: 3 },
    { name: '成品仓大屏', screens: 'WAREHOUSE' },
    { name: '客户验厂', screens: 'QUALITY', expireTime: `${day(-9)} 18:00:00` },
  ].map((link) => ({
    intervalSeconds: 60,
    workCenterId: null,
    expireTime: null,
    status: 1,
    token: newToken(),
    ...link,
  })),
)

/**
 * Turns the body of a create or an edit into the columns to store. It returns no token, so saving
 * a link never sets one from the request.
 */
function checked({ db, body }: Call<ScreenSharePayload>) {
  const { name, screens, intervalSeconds, workCenterId, expireTime, status } = body
  if (!name?.trim()) throw new Refusal('请填写名称', 'Name is required')
  // Looks at own keys alone, so a name that objects inherit, such as toString, isn't taken for a
  // screen.
  if (!screens?.length || !screens.every((key) => Object.hasOwn(SCREENS, key))) {
    throw new Refusal('至少选择一个大屏', 'Select at least one screen')
  }
  // Written as a negated range so that a missing interval is refused as well: comparing undefined
  // with a number is false, and a plain test for too small or too large would let it through.
  if (!(intervalSeconds >= 10 && intervalSeconds <= 3600)) {
    throw new Refusal('轮播间隔应为 10 到 3600 秒', 'The interval must be 10 to 3600 seconds')
  }
  // The T between date and time becomes a space, the form the seeded link uses, because
  // visitedLink compares the expiry with the current time as text.
  return {
    name: name.trim(),
    screens: screens.join(),
    intervalSeconds,
    workCenterId: workCenterId ? db(workCenters).get(workCenterId).id : null,
    expireTime: expireTime?.replace('T', ' ') ?? null,
    status,
  }
}

/**
 * The gate for the open routes: finds the link by its token and refuses it if it is unknown,
 * disabled or expired. A link without an expiry time doesn't run out. The access time is set after
 * these checks, so a refused visit leaves no trace in it.
 */
function visitedLink({ db, params }: Call): ScreenShareLink {
  const link = db(screenLinks).rows.find(({ token }) => token === params.token)
  if (!link)
    throw new Refusal('投屏链接不存在或已失效', 'This link does not exist or is no longer valid', 404)
  if (link.status !== 1) throw new Refusal('投屏链接已停用', 'This link has been disabled')
  if (link.expireTime && link.expireTime < now()) throw new Refusal('投屏链接已过期', 'This link has expired')
  link.lastAccessTime = now()
  return link
}

export default defineModule({
  name: 'bi',
  menus: {
    '/bi': [
      {
        id: 11007,
        name: ['数据大屏', 'Data Screens'],
        path: 'screen',
        component: 'bi/screen/index',
        icon: 'DesktopOutlined',
        perms: 'bi:screen:list',
        roles: ['gm', 'planner'],
        buttons: { 'bi:screen:share': ['投屏链接', 'Cast links'] },
        buttonRoles: { 'bi:screen:share': ['gm'] },
      },
    ],
  },
  addresses: {
    'screen/index': () => '/screen/sales',
    'screen/share': (db) => `/screen-share/${db(screenLinks).get(1).token}`,
  },
  routes({ db, get, post, put, del }) {
    const links = db(screenLinks)

    for (const [key, figuresOf] of Object.entries(SCREENS)) {
      const path = key.toLowerCase()
      // A missing or non-numeric id becomes NaN and a zero stays 0; both turn into undefined here,
      // which shows the whole plant.
      get(`/bi/screen/${path}`, (call) => figuresOf(call, Number(call.query.workCenterId) || undefined), {
        perm: 'bi:screen:list',
      })
      get(
        `/screen-share/:token/${path}`,
        (call) => {
          // The work centre comes from the link and never from the query, so a visitor can't
          // switch to another one by changing the address.
          const { screens, workCenterId } = visitedLink(call)
          if (screens.split(',').includes(key)) return figuresOf(call, workCenterId ?? undefined)
          throw new Refusal('该链接不能查看此大屏', 'This link does not include this screen')
        },
        { open: true },
      )
    }
    get<SharedScreenSet>(
      '/screen-share/:token',
      (call) => {
        const { screens, intervalSeconds, workCenterId } = visitedLink(call)
        return {
          screens: screens.split(',').map((key) => ({ key })),
          intervalSeconds,
          company: companyName,
          workCenterName: db(workCenters).find(workCenterId)?.name ?? '',
        }
      },
      { open: true },
    )

    get('/bi/screen/share', () => links.rows, SHARING)
    post<number, ScreenSharePayload>(
      '/bi/screen/share',
      (call) => links.insert({ ...checked(call), token: newToken() }).id,
      SHARING,
    )
    // An edit leaves the token alone, so displays that already use the link keep working.
    put<unknown, ScreenSharePayload>(
      '/bi/screen/share/:id',
      (call) => links.update(call.id, checked(call)).id,
      SHARING,
    )
    // Replacing the token cuts off displays that use the old address, as the lookup no longer
    // finds it; the link's settings remain.
    post('/bi/screen/share/:id/reset', ({ id }) => links.update(id, { token: newToken() }).id, SHARING)
    del('/bi/screen/share/:id', ({ id }) => links.remove([links.get(id).id]), SHARING)
  },
})

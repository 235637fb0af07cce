/*
 * Works out what the workbench displays from data that its callers pass in: shortcuts and module
 * links from the menus, and the amount, unit, trend and layout of the business cards. Nothing is
 * kept between calls. Both menu functions take out the phone's menus and flatten the rest to pages
 * with full paths, and those paths are what entries are compared by.
 */
import type { BusinessCard } from '@/api/dashboard/workbench'
import { translate } from '@/utils/i18n'
import {
  flattenMenuPages,
  joinMenuPath,
  mobileMenuPages,
  withoutMobileMenus,
  type MenuPage,
  type MenuRecord,
} from '@/utils/layout/menus'
import { formatMoney } from '@/utils/number'

export interface QuickAction extends MenuPage {
  /** The place to open when it is more than the page itself. */
  to?: { path: string; query: Record<string, string> }
}

export interface ModuleLinks extends MenuPage {
  pages: MenuPage[]
}

const MAX_QUICK_ACTIONS = 5
const PICKING = '/m/pick'

/** Up to five shortcuts: first what the roles do all day, then what everyone may need. */
export function quickActions(menus: readonly MenuRecord[], roles: readonly string[]): QuickAction[] {
  // The phone's menus are left out of this set, so the picking page has to be looked up
  // separately.
  const accessible = new Set(flattenMenuPages(withoutMobileMenus(menus)).map(({ path }) => path))
  const canPick = mobileMenuPages(menus).some(({ path }) => path === PICKING)
  const action = (path: string, title: string, icon: string): QuickAction => ({
    path,
    title: translate(`dashboard.quick.${title}`),
    icon,
  })
  // Each pair holds whether the shortcut is wanted and the shortcut itself. Their order is the
  // order on the page, ahead of those for everyone.
  const byRole: [boolean, QuickAction][] = [
    [
      roles.includes('purchaser'),
      {
        ...action('/scm/purchase', 'receiving', 'ImportOutlined'),
        to: { path: '/scm/purchase', query: { receivable: '1' } },
      },
    ],
    [roles.includes('sales'), action('/scm/backorder', 'shipping', 'SendOutlined')],
    [roles.includes('warehouse') && canPick, action(PICKING, 'picking', 'ShoppingCartOutlined')],
  ]
  const forAll = [
    action('/scm/sales', 'sales', 'ShoppingOutlined'),
    action('/scm/purchase', 'purchase', 'ShoppingCartOutlined'),
    action('/mes/wo', 'wo', 'ProfileOutlined'),
    action('/wms/stock', 'stock', 'DatabaseOutlined'),
    action('/fin/voucher', 'voucher', 'FileTextOutlined'),
    action('/fin/claim', 'claim', 'AccountBookOutlined'),
    action('/hr/self', 'self', 'SmileOutlined'),
  ]
  const candidates = [...byRole.filter(([wanted]) => wanted).map(([, found]) => found), ...forAll]
  // Picking is let through without the set, which does not cover phone pages; canPick has already
  // checked it.
  const allowed = candidates.filter(({ path }) => path === PICKING || accessible.has(path))
  // The first entry of a path wins, so a purchaser keeps the link with the receivable query
  // instead of the plain one. Repeats must go before the cut, or they would use up places.
  return allowed
    .filter(({ path }, index) => allowed.findIndex((other) => other.path === path) === index)
    .slice(0, MAX_QUICK_ACTIONS)
}

/**
 * Compared with joined paths, so each entry needs its leading slash.
 */
const NOT_BUSINESS = new Set(['/workflow', '/system', '/monitor'])

export function moduleLinks(menus: readonly MenuRecord[]): ModuleLinks[] {
  return withoutMobileMenus(menus)
    .filter(({ type, visible }) => type === 'M' && visible === 1)
    .map((menu) => {
      // Also the base for the paths of the pages below this folder.
      const path = joinMenuPath('', menu.path)
      return {
        path,
        title: menu.name,
        icon: menu.icon || 'AppstoreOutlined',
        pages: flattenMenuPages(menu.children ?? [], path),
      }
    })
    .filter(({ path, pages }) => !NOT_BUSINESS.has(path) && pages.length)
}

export interface Trend {
  text: string
  direction: 'up' | 'down' | 'flat'
}

/**
 * Gives the change as a share of the previous value: 50 after 200 is (50 - 200) / 200, or -75%,
 * and reads "↓ 75.0%". The arrow stands for the sign, so the number is shown without it.
 */
export function trendOf({ value, previous }: Pick<BusinessCard, 'value' | 'previous'>): Trend {
  const current = Number(value || 0)
  const prior = Number(previous || 0)
  // Nothing can be divided by a previous value of 0, so this case ends here: 5 after 0 is new, 0
  // after 0 is flat.
  if (!prior) return { text: translate(`dashboard.trend.${current ? 'new' : 'flat'}`), direction: 'flat' }
  const change = ((current - prior) / prior) * 100
  // An unchanged figure counts as up: 7 after 7 reads "↑ 0.0%".
  const direction = change >= 0 ? 'up' : 'down'
  return { text: `${direction === 'up' ? '↑' : '↓'} ${Math.abs(change).toFixed(1)}%`, direction }
}

/**
 * Holds translation keys by card key; figureOf translates them when it is called, and a count
 * without an entry gets no unit.
 */
const UNITS: Record<string, string> = { toShip: 'dashboard.card.orderUnit', wip: 'dashboard.card.woUnit' }

export function figureOf({ key, kind, value }: BusinessCard): {
  amount: string
  unit: string
  isMoney: boolean
} {
  if (kind === 'MONEY') return { amount: formatMoney(value || 0), unit: '¥', isMoney: true }
  return { amount: String(Number(value || 0)), unit: UNITS[key] ? translate(UNITS[key]) : '', isMoney: false }
}

const CARD_WIDTH = 150
const GAP = 16

/** Columns that spread the cards evenly over the fewest rows. */
export function cardColumns(cards: number, width: number): number {
  const count = Math.max(1, cards)
  // A row of n cards has only n - 1 gaps, so one gap is added to the width before dividing: 800 px
  // hold floor(816 / 166) = 4 cards. A narrower place than one card still gets one column.
  const fit = Math.max(1, Math.floor((width + GAP) / (CARD_WIDTH + GAP)))
  // The inner division gives the rows, the outer one the columns: 6 cards with room for 4 need 2
  // rows, which makes 3 and 3 instead of 4 and 2.
  return Math.ceil(count / Math.ceil(count / fit))
}

/** "2026-03-01 09:05:00" reads "03-01 09:05". */
export const shortTime = (time?: string | null) => time?.slice(5, 16) ?? ''

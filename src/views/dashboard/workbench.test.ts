/*
 * Runs the helpers of the workbench on small hand-made menu trees and figures. Several
 * expectations are Chinese texts, so they hold only while translate answers in that language.
 */
import { describe, expect, it } from 'vitest'
import type { MenuRecord } from '@/utils/layout/menus'
import { cardColumns, figureOf, moduleLinks, quickActions, trendOf } from './workbench'

/**
 * All pages made here share one id, so the checks tell them apart by path alone.
 */
const page = (path: string, visible = 1): MenuRecord => ({ id: 9000, name: path, path, type: 'C', visible })
const folder = (path: string, children: MenuRecord[], visible = 1): MenuRecord => ({
  id: 9001,
  name: path,
  path,
  type: 'M',
  visible,
  children,
})
const paths = (items: { path: string }[]) => items.map(({ path }) => path)

describe('shortcuts', () => {
  // Relative paths are joined to their folder, while the absolute ones under "/rest" are expected
  // back unchanged.
  const menus = [
    folder('/scm', [page('purchase'), page('sales'), page('backorder')]),
    folder('/hidden', [page('/fin/voucher')], 0),
    folder('/m', [page('pick')]),
    folder('/rest', [page('/mes/wo'), page('/wms/stock'), page('/hr/self')]),
  ]

  it('begin with what the role does, without repeating a page', () => {
    const actions = quickActions(menus, ['purchaser', 'warehouse'])
    // "/scm/purchase" is proposed twice, for the purchaser and for everyone, but listed once. The
    // voucher and "/hr/self" pages would come sixth and seventh and are cut off.
    expect(paths(actions)).toEqual(['/scm/purchase', '/m/pick', '/scm/sales', '/mes/wo', '/wms/stock'])
    expect(actions[0]).toMatchObject({ title: '待收货', to: { query: { receivable: '1' } } })
  })

  it('lead only to pages of the user', () => {
    expect(quickActions([], ['purchaser', 'sales', 'warehouse'])).toEqual([])
    // A page in a hidden folder can still be a shortcut, although moduleLinks leaves such a folder
    // out.
    expect(paths(quickActions(menus.slice(1, 2), []))).toEqual(['/fin/voucher'])
  })
})

it('lists business modules that have pages', () => {
  // Only "/scm" passes: "workflow" is no business module, "/empty" has no visible page, "/hidden"
  // is not visible itself and "/top" is a page instead of a folder. Within "/scm" the hidden
  // folder "deep" still gives its page, but the hidden page "old" is dropped.
  const menus = [
    folder('workflow', [page('todo')]),
    folder('/scm', [folder('deep', [page('sales')], 0), page('old', 0)]),
    folder('/empty', [page('x', 0)]),
    folder('/hidden', [page('x')], 0),
    page('/top'),
  ]
  expect(moduleLinks(menus).map(({ path, pages }) => [path, paths(pages)])).toEqual([
    ['/scm', ['/scm/deep/sales']],
  ])
})

// A figure may come as text, like "120". Without a previous value the direction is flat, whatever
// the current one is.
it.each([
  [0, 0, '持平', 'flat'],
  [5, 0, '新增', 'flat'],
  ['120', 100, '↑ 20.0%', 'up'],
  [50, 200, '↓ 75.0%', 'down'],
  [7, 7, '↑ 0.0%', 'up'],
])('compares %s with %s: %s', (value, previous, text, direction) => {
  expect(trendOf({ value, previous })).toEqual({ text, direction })
})

it('shows an empty amount as zero and counts with their unit', () => {
  const card = { label: '', value: null, key: 'sales' }
  expect(figureOf({ ...card, kind: 'MONEY' })).toMatchObject({ unit: '¥', amount: '0.00' })
  expect(figureOf({ ...card, key: 'wip', value: '9', kind: 'COUNT' })).toMatchObject({
    unit: '张',
    amount: '9',
  })
})

// At 1200 px there is room for 7 columns, but 6 cards fill only 6. No cards at all still give one
// column.
it.each([
  [6, 1200, 6],
  [6, 800, 3],
  [6, 400, 2],
  [8, 700, 4],
  [0, 0, 1],
])('spreads %i cards over %i px in %i columns', (cards, width, columns) => {
  expect(cardColumns(cards, width)).toBe(columns)
})

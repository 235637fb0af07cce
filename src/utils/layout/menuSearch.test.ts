/*
 * Runs searches and highlighting over a small menu tree, with no rendering involved.
 */
import { expect, it } from 'vitest'
import { highlight, pageCatalogue, searchPages } from './menuSearch'
import type { MenuRecord } from './menus'

const page = (name: string, id: number): MenuRecord => ({ id, name, path: `p${id}`, type: 'C', visible: 1 })
const menus: MenuRecord[] = [
  {
    id: 9000,
    name: '财务管理',
    path: '/fin',
    type: 'M',
    visible: 1,
    children: ['记账凭证', '凭证', '凭证汇总', '账簿'].map((name, i) => page(name, 9001 + i)),
  },
  { id: 9100, name: '仓库', path: '/wms', type: 'M', visible: 1, children: [page('其他凭证', 9101)] },
  { id: 9200, name: '现场', path: '/m', type: 'M', visible: 1, children: [page('凭证拍照', 9201)] },
]
const titles = (query: string) => searchPages(pageCatalogue(menus), query).map(({ title }) => title)

it('ranks titles that begin with the word, then those that hold it, then hits in the module', () => {
  // The titles score 3, 3, 2 and 2; ties go to the shorter title, then to menu order. `凭证拍照` is
  // missing because its menu is a mobile one.
  expect(titles('凭证')).toEqual(['凭证', '凭证汇总', '记账凭证', '其他凭证'])
  expect(titles(' 财务  凭证 ')).toEqual(['凭证', '凭证汇总', '记账凭证'])
  // The word is only in the module's name, so all four score 0 and length decides.
  expect(titles('财务')).toEqual(['凭证', '账簿', '记账凭证', '凭证汇总'])
})

it('highlights every hit, merging those that touch', () => {
  // `sal` covers 0 to 2 and `les` 2 to 4, which join into one run.
  expect(highlight('Sales Order', 'sal LES r')).toEqual([
    { text: 'Sales', hit: true },
    { text: ' O', hit: false },
    { text: 'r', hit: true },
    { text: 'de', hit: false },
    { text: 'r', hit: true },
  ])
})

/*
 * Checks which sections and single texts `usedBy` finds in pieces of code, against a small made-up
 * set of keys.
 */
import { expect, it } from 'vitest'
import { indexTexts } from './textUse.ts'

/**
 * Four keys, one more than `BORROWED` allows, so code that names them all needs the whole
 * `scm.order` instead of copies.
 */
const order = ['a', 'b', 'c', 'line.price'].map((name) => `scm.order.${name}`)
const { usedBy } = indexTexts([...order, 'scm.orderList.a', 'scm.title', 'scm.titleLong', 'dict.unit.KG'])

it.each([
  ["t('scm.order.a')", [], ['scm.order.a']],
  [JSON.stringify(order), ['scm.order'], []],
  ['t("scm.order.a"), t(`scm.order.line.${name}`)', ['scm.order'], []],
  ["t('scm.order.' + name)", ['scm.order'], []],
  ["t('scm.title' + size)", ['scm'], []],
  ['t(`scm.order${kind}.a`)', ['scm.order', 'scm.orderList'], []],
  ['t(`scm.${key}`)', ['scm.order', 'scm.orderList', 'scm'], []],
  ["const group = 'scm.order'", ['scm.order'], []],
  ["rule('scm.order.limit'), scm.order.a, t(`dict.${type}`)", [], []],
])('%s needs the sections %j and the texts %j', (code, sections, borrowed) => {
  expect(usedBy(code)).toEqual({ sections, borrowed })
})

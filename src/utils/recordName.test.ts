/*
 * Checks which field of a record nameOf picks to stand for it in a message.
 */
import { expect, it } from 'vitest'
import { nameOf } from './recordName'

// Two filled numbers give undefined even beside a materialName, since either may belong to another
// document.
it.each([
  [{ deptName: '销售部', username: 'lu', nickname: '陆远' }, '陆远'],
  [{ createByName: '沈嘉禾', deptName: '销售部', employeeName: '陆远' }, '陆远'],
  [{ createByName: '沈嘉禾', deptName: '销售部', amount: 5 }, '销售部'],
  [{ partnerName: '海晟贸易', orderNo: 'SO-7' }, 'SO-7'],
  [{ sourceNo: 'WO-3', inspNo: 'QC-7', materialName: '温控器' }, undefined],
  [{ id: 7, createByName: '沈嘉禾' }, undefined],
])('of %o, a message names %s', (record, name) => {
  expect(nameOf(record)).toBe(name)
})

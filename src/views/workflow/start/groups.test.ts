/*
 * Checks how startable processes are grouped by category and filtered by name.
 */
import { expect, it } from 'vitest'
import { groupModels } from './groups'

const categories = [
  { value: 'HR', label: '人事' },
  { value: 'OTHER', label: '其他事项' },
]
const models = [
  { modelKey: 'a', name: 'VPN 账号', category: 'IT' },
  { modelKey: 'b', name: '请假', category: 'HR' },
  { modelKey: 'c', name: 'vpn 续期', category: 'OTHER' },
  { modelKey: 'd', name: '转正', category: null },
]

/**
 * Shortens each group to its label and the joined keys of its models, so order and membership show
 * at a glance.
 */
const keys = (text: string, known = categories) =>
  groupModels(models, known, text).map(({ label, models: found }) => [
    label,
    found.map(({ modelKey }) => modelKey).join(''),
  ])

it('groups by category, in the order of the dictionary, and puts what belongs nowhere last', () => {
  expect(keys('')).toEqual([
    ['人事', 'b'],
    ['其他事项', 'c'],
    ['其他', 'ad'],
  ])
  // Without known categories, all four models land in the fallback group in their original order.
  expect(keys('', [])).toEqual([['其他', 'abcd']])
})

it('searches the names, whatever their case', () => {
  // The spaces around the text and its case are ignored, so both VPN 账号 and vpn 续期 match; groups
  // without a match disappear.
  expect(keys(' Vpn ')).toEqual([
    ['其他事项', 'c'],
    ['其他', 'a'],
  ])
})

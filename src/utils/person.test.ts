/*
 * Pins down how phone numbers are kept out of names, how names and roles are picked from a record,
 * and what a select option holds. The cases run the helpers on plain literals and share no state.
 */
import { expect, it } from 'vitest'
import { cleanPersonText, personName, personOption, personRoles } from './person'

// Eleven digits go only when no other digit touches them: A13812345678B loses them, while the
// twelve of 138123456789 stay. Separators are trimmed at the ends, not in the middle.
it.each([
  ['13812345678', ''],
  ['+86 138-1234-5678', ''],
  ['(010) 6552.9988', ''],
  ['（0755）8888 6666', ''],
  ['李雷13812345678', '李雷'],
  ['李雷（138 1234 5678）', '李雷'],
  ['李雷 ( +86-13812345678 )', '李雷'],
  ['Ann Lee / 0086 13812345678', 'Ann Lee'],
  ['王芳 · 138-1234-5678 — 采购', '王芳 ·  — 采购'],
  ['A13812345678B', 'AB'],
  ['工号138123456789', '工号138123456789'],
  ['李 雷', '李 雷'],
  ['李雷()（）', '李雷'],
  ['班组(a）', '班组(a）'],
  ['123456', '123456'],
  [13812345678, ''],
  [null, ''],
])('cleans %s to "%s"', (text, cleaned) => {
  expect(cleanPersonText(text)).toBe(cleaned)
})

it('takes the first name that is not a phone number', () => {
  expect(personName({ name: '13812345678', nickname: '小李', username: 'lilei' })).toBe('小李')
  expect(personName({ username: 'lilei', employeeName: ' 李雷 ' })).toBe('李雷')
  expect(personName({ name: 42 as unknown as string })).toBe('—')
  expect(personName(null)).toBe('—')
  expect(personName({}, '')).toBe('')
})

it('joins role names from every source once', () => {
  // A given roleNames wins outright, so 经理 is left out.
  expect(personRoles({ roleNames: ['采购员', '仓管', '采购员'], roleName: '经理' })).toBe('采购员、仓管')
  expect(personRoles({ roleName: '采购员,仓管；经理' })).toBe('采购员、仓管、经理')
  expect(personRoles({ roleNames: [{ name: '采购员' }, { label: '仓管' }, {}, null] })).toBe('采购员、仓管')
  expect(personRoles({ roleNames: [] })).toBe('—')
  expect(personRoles(undefined, '')).toBe('')
})

it('makes an option for selects', () => {
  const person = { id: 42, name: '李雷' }
  // toEqual passes over the undefined status of this person.
  expect(personOption(person)).toEqual({ value: 42, label: '李雷', person })
  expect(personOption(person, 'u42').value).toBe('u42')
})

/*
 * Checks how a row is given the amount that balances the others, and what it keeps when its
 * account changes.
 */
import { expect, it } from 'vitest'
import { emptyRow, fillDifference, setAccount, shownAux, type EntryRow } from './entries'

const row = (values: Partial<EntryRow>): EntryRow => ({ ...emptyRow(), ...values })

it.each([
  ['an empty row', {}, 'credit', [null, 100.3]],
  ['a wrong amount', { credit: 90 }, 'credit', [null, 100.3]],
  ['an amount on the other side', { debit: 30 }, 'credit', [null, 100.3]],
  ['the side that is ahead, which stays as it is', { credit: 500 }, 'debit', [null, 500]],
] as const)('fills the difference of the other rows into %s', (_, amounts, side, expected) => {
  const last = row(amounts)
  // The other rows are ahead by 100.3 in debit. Only the credit side can make up for that; for
  // debit the amount would be -100.3, so the row keeps its 500.
  fillDifference([row({ debit: 100.1 }), row({ debit: 0.2 }), last], last, side)
  expect([last.debit, last.credit]).toEqual(expected)
})

it('keeps the department and what was added by hand when the account changes', () => {
  const entry = row({ deptId: 1, projectId: 2, projectName: 'Alpha', materialId: 3, extraAux: ['MATERIAL'] })
  setAccount(entry, 9, ['CUSTOMER'])
  // The project goes because neither the new account nor the user asked for it.
  expect(entry).toMatchObject({ deptId: 1, projectId: null, projectName: null, materialId: 3 })
  expect(shownAux(entry, ['CUSTOMER']).map(({ value }) => value)).toEqual(['DEPT', 'CUSTOMER', 'MATERIAL'])
})

/*
 * Checks which cells of a bank row make up its amount and with what sign; null stands for a row
 * reported as an error.
 */
import { expect, test } from 'vitest'
import { readStatementRows } from './statementRows'

test.each([
  [{ income: 10_000 }, 10_000],
  [{ expense: 250.5 }, -250.5],
  [{ income: 100, amount: -80 }, -80],
  [{ income: 100, expense: 100 }, null],
  [{}, null],
])('the cells %o give the amount %s', (data, amount) => {
  const { lines, errors } = readStatementRows([{ rowNum: 2, data }])
  expect(errors.length ? null : lines[0]!.amount).toBe(amount)
})

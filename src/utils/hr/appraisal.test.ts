import { expect, test } from 'vitest'
import { weightedScoreGrade } from './appraisal'

test.each([
  [[60, 20, 20], [90, 85.5, 80], '87.1', 'A'],
  [[50, 50], [90, 89.9], '90.0', 'S'],
  [[100], [59.9], '59.9', 'D'],
  [[60, 50], [100, 100], '110.0', 'S'],
  [[70, 30], [100, null], '70.0', 'B'],
  [[70, 30], [100, NaN], '-', '-'],
])('weights %j with scores %j give %s, grade %s', (weights, values, score, grade) => {
  const lines = weights.map((weight, index) => ({ weight, value: values[index] }))
  expect(weightedScoreGrade(lines)).toMatchObject({ score, grade })
})

/*
 * The test converts one form twice, under either scope and under AQL and then fixed sampling, and
 * checks which of its values toPlanPayload drops.
 */
import { expect, test } from 'vitest'
import { blankItem, emptyPlanForm, toPlanPayload } from './planValues'

test('what the scope, the sampling mode and the method hide is not sent', () => {
  // A qualitative item that still holds limits and a unit, as if its method had been switched
  // after they were entered.
  const item = { ...blankItem(), method: 'QUALITATIVE', lowerLimit: 1, upperLimit: 2, unit: 'mm' } as const
  const form = {
    ...emptyPlanForm(),
    materialId: 7,
    materialCategory: 'RAW',
    fixedQty: 5,
    acceptQty: null,
    items: [item],
  }
  expect(toPlanPayload(form)).toMatchObject({
    materialId: 7,
    materialCategory: null,
    fixedQty: null,
    acceptQty: null,
    aql: 1,
    items: [{ lowerLimit: null, upperLimit: null, unit: null }],
  })
  // With fixed sampling the null acceptQty goes out as 0, while the same null stayed null under
  // AQL.
  expect(toPlanPayload({ ...form, scope: 'category', samplingMode: 'FIXED' })).toMatchObject({
    materialId: null,
    materialCategory: 'RAW',
    fixedQty: 5,
    acceptQty: 0,
    aql: null,
    inspectionLevel: null,
  })
})

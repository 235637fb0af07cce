/*
 * The blank payload decides the keys, so ownerName is dropped, while a 0 is kept as a value.
 */
import { expect, it } from 'vitest'
import { payloadOf } from './formValues'

it('sends only the form’s own fields, the empty ones as null', () => {
  const record = { name: '', level: undefined, sort: 0, ownerName: '林晓彤' }
  const blank: Record<string, unknown> = { name: '', level: null, sort: 1 }
  expect(payloadOf(record, blank)).toEqual({ name: null, level: null, sort: 0 })
})

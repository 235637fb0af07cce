/*
 * Sends print templates through the form and back into a record, to check what survives the round
 * trip. One test starts from saved settings that no longer fit the template, the other from inputs
 * that somebody has cleared.
 */
import { expect, it } from 'vitest'
import type { PrintTemplate } from '@/composables/print/registry'
import { buildTemplateForm, buildTemplateRecord } from './templateForm'

const template: PrintTemplate = {
  key: 'order',
  module: '供应链',
  name: '订单',
  fields: ['客户', '日期', '仓库'],
  columns: [{ title: '数量' }, { title: '金额' }],
  signs: [],
  note: true,
  slip: false,
}

it('keeps the saved order, drops items that are gone and appends new ones', () => {
  // An unknown theme falls back to the standard one, while a margin of 0 is a real choice and
  // stays.
  const form = buildTemplateForm(template, {
    theme: 'neon',
    margin: 0,
    fields: [{ label: '仓库', hidden: true }, { label: '传真' }, { label: '客户', alias: '买方' }],
    columns: [{ title: '金额', width: 30 }],
  })
  expect(buildTemplateRecord(form)).toMatchObject({
    theme: 'standard',
    margin: 0,
    fields: [{ label: '仓库', hidden: true }, { label: '客户', alias: '买方' }, { label: '日期' }],
    columns: [{ title: '金额', width: 30 }, { title: '数量' }],
  })
})

it('saves cleared inputs as their defaults, and sizes only for custom paper', () => {
  const untouched = buildTemplateRecord(buildTemplateForm(template))
  // Blank and null inputs must give the very record of an untouched form, without so much as an
  // extra key that is undefined.
  const form = { ...buildTemplateForm(template), title: ' ', margin: null, fontSize: null, paperWidth: null }
  Object.assign(form.columns[0]!, { alias: '  ', width: 0 })
  expect(buildTemplateRecord(form)).toStrictEqual(untouched)
  expect(untouched).not.toHaveProperty('paperWidth')
  expect(buildTemplateRecord({ ...form, paper: 'custom' })).toMatchObject({
    paperWidth: 210,
    paperHeight: 297,
  })
})

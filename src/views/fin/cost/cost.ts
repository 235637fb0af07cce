/*
 * Builds the money columns of the cost views. A variance passes through varianceTone to toned,
 * which turns the tone into a text colour; plain cost columns skip that path.
 */
import { h, type VNodeChild } from 'vue'
import { moneyColumn } from '@/components/table/moneyColumns'
import { translate } from '@/utils/i18n'
import { formatMoneyOrBlank, toNumber } from '@/utils/number'

export const text = (key: string, values?: Record<string, unknown>) => translate(`fin.cost.${key}`, values)

/** Spending more than the standard is bad. */
export function varianceTone(variance: unknown): 'error' | 'success' | undefined {
  if (!toNumber(variance)) return undefined
  return toNumber(variance) > 0 ? 'error' : 'success'
}

/**
 * Without a tone, as for a variance of zero, the style stays undefined and the text keeps its
 * inherited colour.
 */
export function toned(variance: unknown, shown: string, tag = 'span'): VNodeChild {
  const tone = varianceTone(variance)
  return h(tag, { style: tone && { color: `var(--ant-color-${tone}-text)` } }, shown)
}

export const costColumn = <Row extends object>(title: string, field: keyof Row & string) =>
  moneyColumn<Row>(text(title), field, 125, formatMoneyOrBlank)

/** Titled like its field. */
export const varianceColumn = <Row extends object>(field: keyof Row & string) =>
  moneyColumn<Row>(text(field), field, 145, (variance) => {
    // A blank amount is returned as it is, so an empty cell gets no coloured element.
    const amount = formatMoneyOrBlank(variance)
    return amount && toned(variance, amount)
  })

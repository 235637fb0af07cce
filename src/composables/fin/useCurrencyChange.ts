import { toRaw, watch } from 'vue'
import { message } from '@/ui'
import { confirmed } from '@/utils/confirmed'
import { isFree, restate } from '@/utils/fillIn'
import { translate } from '@/utils/i18n'
import { round2, round4 } from '@/utils/number'
import type { FormDrawer } from '../useFormDrawer'
import { getExchangeRate } from './useCurrencies'

/** Where an amount stands: in the form itself or in one of its lines. */
type Place = [part: object, name: string]

/**
 * For a document that gets another currency: what it came with is converted if its user says so. What they have typed into it
 * since is meant in the new currency, and stays.
 */
export function useCurrencyChange<Form extends { currency?: string | null }>(
  { form, loading, inputs }: Pick<FormDrawer<Form>, 'form' | 'loading' | 'inputs'>,
  { places, date }: { places: (form: Form) => Place[]; date: (form: Form) => string | null | undefined },
) {
  let given = new Map<object, object>()
  watch(
    () => !loading.value && form.value,
    (values) => values && (given = new Map(places(values).map(([part]) => [toRaw(part), { ...part }]))),
    { flush: 'sync' },
  )
  const valueAt = ([part, name]: Place) => (part as Record<string, number | null | undefined>)[name]
  const isGiven = ([part, name]: Place) =>
    isFree(part, name as never) || valueAt([given.get(toRaw(part)) ?? {}, name]) === valueAt([part, name])

  return async (currency: string): Promise<void> => {
    const document = form.value
    const before = document.currency
    if (currency === before) return
    document.currency = currency
    const amounts = places(document).filter((place) => valueAt(place) && isGiven(place))
    if (!amounts.length) return
    const factor = await inputs.fills(askForConversion(before, currency, date(document)))
    if (!factor || document.currency !== currency) return
    for (const [part, name] of amounts) {
      const round = name === 'price' ? round4 : round2
      const converted = { [name]: round(valueAt([part, name])! * factor) }
      restate(part, converted)
      Object.assign(given.get(toRaw(part)) ?? {}, converted)
    }
  }
}

/** Answers what one of the old currency is in the new one; nothing where the numbers are to stay as they are. */
export async function askForConversion(
  from: string | null | undefined,
  to: string,
  date: string | null | undefined,
): Promise<number | undefined> {
  const [old, rate] = await Promise.all([getExchangeRate(from, date), getExchangeRate(to, date)])
  if (!old || !rate) {
    message.warning(translate('fin.exchangeRate.notConverted', { from, to }))
    return undefined
  }
  const isWanted = await confirmed({
    title: translate('fin.exchangeRate.convertTitle', { from, to }),
    content: translate('fin.exchangeRate.convertBody', { from, to, rate: round4(old / rate) }),
    okText: translate('fin.exchangeRate.convert'),
    cancelText: translate('fin.exchangeRate.keepNumbers'),
  })
  return isWanted ? old / rate : undefined
}

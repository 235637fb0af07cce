import { message, modal } from '@/ui'
import { restate } from '@/utils/fillIn'
import { translate } from '@/utils/i18n'
import { round2, round4, toNumber } from '@/utils/number'
import { isPlain } from '@/utils/sameContent'
import { isTypedSince } from '@/utils/typedSince'
import { getExchangeRate, isForeignCurrency } from './useCurrencies'

/** What forms and their lines call an amount in the document's currency, with the decimals that it keeps. */
const AMOUNTS = {
  price: round4,
  unitPrice: round4,
  amount: round2,
  amountLimit: round2,
  wholeDiscount: round2,
}

/**
 * Gives a document another currency. The amounts that it came with are converted if its user says so, who may also think better
 * of it. What they have typed, and its fields have noted by `noteTyped`, is meant in the new currency.
 */
export async function changeCurrency(
  document: { currency?: string | null; exchangeRate?: number | null },
  to: string,
  date?: string | null,
): Promise<void> {
  const { currency: from, exchangeRate } = document
  if (to === from) return
  document.currency = to
  const fields: Record<string, unknown> = { ...document }
  const lines = Object.values(fields).filter(Array.isArray).flat()
  const given = [document, ...lines].filter(isPlain).flatMap((part) =>
    Object.entries(AMOUNTS)
      .filter(([name]) => toNumber(part[name]) && !isTypedSince(part, name, 0))
      .map(([name, round]) => ({ part, name, round, value: part[name] })),
  )
  if (!given.length) return
  const [old, rate] = await Promise.all([
    (isForeignCurrency(from) && exchangeRate) || getExchangeRate(from, date),
    getExchangeRate(to, date),
  ])
  if (document.currency !== to) return
  if (!old || !rate) return void message.warning(translate('fin.exchangeRate.notConverted', { from, to }))
  const answer = await new Promise((resolve: (answer: 'convert' | 'keep' | 'cancel') => void) => {
    modal.confirm({
      title: translate('fin.exchangeRate.convertTitle', { to }),
      content: translate('fin.exchangeRate.convertBody', { from, to, rate: round4(old / rate) }),
      okText: translate('fin.exchangeRate.convert'),
      other: { text: translate('fin.exchangeRate.keepNumbers'), onClick: () => resolve('keep') },
      onOk: () => resolve('convert'),
      onCancel: () => resolve('cancel'),
    })
  })
  if (answer === 'cancel') Object.assign(document, { currency: from, exchangeRate })
  if (answer !== 'convert') return
  for (const { part, name, round, value } of given)
    // Something else was typed while the rates were read.
    if (part[name] === value) restate(part, { [name]: round((toNumber(value) * old) / rate) })
}

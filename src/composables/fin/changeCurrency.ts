import { message, modal } from '@/ui'
import { restate } from '@/utils/fillIn'
import { translate } from '@/utils/i18n'
import { round2, round4, toNumber } from '@/utils/number'
import { isPlain } from '@/utils/sameContent'
import { BASE_CURRENCY, getExchangeRate, isForeignCurrency } from './useCurrencies'

/** What forms and their lines call an amount in the document's currency, with the decimals that it keeps. */
const AMOUNTS = {
  price: round4,
  unitPrice: round4,
  amount: round2,
  amountLimit: round2,
  wholeDiscount: round2,
}

/**
 * Beside a converted figure stands what it was, so that it can come back as that. A line that is copied by spreading keeps it,
 * and nothing that is sent has it.
 */
const ORIGINS = Symbol('before conversion')

interface Origin {
  currency: string
  /** Yuan for one unit of that currency. */
  rate: number
  value: number
  /** What it has become; nobody has typed over it as long as that stands there. */
  now: { currency: string; rate: number; value: number }
}

type Converted = Record<string, unknown> & { [ORIGINS]?: Record<string, Origin> }

/** An earlier figure is more exact, but the question names the rate: after another one was typed, only the way back leads there. */
function originOf(part: Converted, name: string, from: Omit<Origin, 'now' | 'value'>, to: string) {
  const value = toNumber(part[name])
  const known = part[ORIGINS]?.[name]
  const isUntouched = known?.now.currency === from.currency && known.now.value === value
  return isUntouched && (known.currency === to || known.now.rate === from.rate) ? known : { ...from, value }
}

type Outcome = 'converted' | 'kept' | 'cancelled'

/**
 * Gives a document another currency. Only its user knows in which one its amounts are meant, and says whether all of them are
 * converted; they may also think better of it. Answers what has become of the amounts.
 */
export async function changeCurrency(
  document: { currency?: string | null; exchangeRate?: number | null },
  to: string,
  date?: string | null,
): Promise<Outcome> {
  const { currency: from, exchangeRate } = document
  if (to === from) return 'kept'
  document.currency = to
  const fields: Record<string, unknown> = { ...document }
  const lines = Object.values(fields).filter(Array.isArray).flat()
  const amounts = [document, ...lines].filter(isPlain).flatMap((part) =>
    Object.entries(AMOUNTS)
      .filter(([name]) => toNumber(part[name]))
      .map(([name, round]) => ({ part: part as Converted, name, round, value: part[name] })),
  )
  if (!amounts.length) return 'kept'
  const [old, rate] = await Promise.all([
    (isForeignCurrency(from) && exchangeRate) || getExchangeRate(from, date),
    getExchangeRate(to, date),
  ])
  if (document.currency !== to) return 'cancelled'
  if (!old || !rate) {
    message.warning(translate('fin.exchangeRate.notConverted', { from, to }))
    return 'kept'
  }
  const outcome = await new Promise((resolve: (outcome: Outcome) => void) => {
    modal.confirm({
      title: translate('fin.exchangeRate.convertTitle', { to }),
      content: translate('fin.exchangeRate.convertBody', { from, to, rate: round4(old / rate) }),
      okText: translate('fin.exchangeRate.convert'),
      other: { text: translate('fin.exchangeRate.keepNumbers'), onClick: () => resolve('kept') },
      onOk: () => resolve('converted'),
      onCancel: () => resolve('cancelled'),
    })
  })
  if (outcome === 'cancelled') Object.assign(document, { currency: from, exchangeRate })
  if (outcome === 'converted')
    for (const { part, name, round, value } of amounts) {
      // Something else was typed while the rates were read.
      if (part[name] !== value) continue
      const origin = originOf(part, name, { currency: from ?? BASE_CURRENCY, rate: old }, to)
      const converted = origin.currency === to ? origin.value : round((origin.value * origin.rate) / rate)
      restate(part, { [name]: converted })
      const now = { currency: to, rate, value: converted }
      // Once it is back, it counts by the present rate.
      part[ORIGINS] = { ...part[ORIGINS], [name]: { ...(origin.currency === to ? now : origin), now } }
    }
  return outcome
}

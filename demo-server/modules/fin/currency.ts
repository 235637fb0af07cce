/*
 * Keeps the currencies and their monthly exchange rates against the base currency. Rates are
 * stored per currency and month, and rateOn turns a date into its month and falls back to the
 * newest earlier rate. The routes list both tables, answer the rate of a date, and save by
 * overwriting the row with the same key or inserting a new one, so neither key is doubled through
 * them.
 */
import { Refusal } from '../../answers.ts'
import { period } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { setupMenu } from './setupMenu.ts'

interface Currency extends Row {
  code: string
  name: string
  symbol: string | null
  sort: number
  status: number
  /**
   * 1 for the base currency, else 0. The save route never takes it from the request.
   */
  isBase: number
}

/** Base currency for one unit of the foreign one, month by month. */
interface ExchangeRate extends Row {
  currency: string
  /**
   * A month as a number of the form YYYYMM, such as 202506, so that later months compare greater.
   */
  period: number
  rate: number
}

/**
 * The position in this list becomes the sort value, and the entry at position 0 becomes the base
 * currency. Reordering the list would therefore change the base.
 */
export const currencies = defineTable<Currency>(() =>
  (
    [
      ['CNY', '人民币', '¥', 1],
      ['USD', '美元', '$', 1],
      ['EUR', '欧元', '€', 1],
      ['HKD', '港元', 'HK$', 1],
      ['JPY', '日元', 'JP¥', 1],
      ['GBP', '英镑', '£', 0],
    ] as const
  ).map(([code, name, symbol, status], sort) => ({ code, name, symbol, sort, status, isBase: sort ? 0 : 1 })),
)

/**
 * Builds eighteen months for each currency by repeating the six drifts three times. The offsets
 * run from -17 to 0, so the last rate is that of the current month. Each drift applies to the
 * first rate and does not accumulate: 7.08 with 0.004 gives 7.10832.
 */
export const rates = defineTable<ExchangeRate>(() => {
  const first = { USD: 7.08, EUR: 7.72, HKD: 0.907, JPY: 0.0472, GBP: 9.05 }
  const drift = [0, 0.004, -0.003, 0.006, 0.002, -0.005]
  return Object.entries(first).flatMap(([currency, rate]) =>
    [...drift, ...drift, ...drift].map((change, index, months) => ({
      currency,
      period: period(index - months.length + 1),
      rate: Number((rate * (1 + change)).toFixed(6)),
    })),
  )
})

/** The rate of the date's month, else that of the newest month before it; null when there is none. */
export function rateOn(db: Database, currency: string, date: string): number | null {
  // A missing currency counts as the base currency, whose rate is 1 without any row in the table.
  if (!currency || currency === 'CNY') return 1
  // Turns '2025-06-14' into 202506. An empty date becomes 0, which no period precedes, so the
  // answer is null.
  const month = Number(date.slice(0, 7).replace('-', ''))
  const known = db(rates).rows.filter((each) => each.currency === currency && each.period <= month)
  return known.toSorted((a, b) => b.period - a.period)[0]?.rate ?? null
}

export default defineModule({
  name: 'fin',
  menus: setupMenu({
    id: 7001,
    name: ['币种与汇率', 'Currencies'],
    path: 'currency',
    component: 'fin/currency/index',
    icon: 'DollarOutlined',
    perms: 'fin:currency:list',
    buttons: { 'fin:currency:edit': ['维护币种与汇率', 'Edit currencies and rates'] },
  }),

  routes({ db, get, put }) {
    const editing = { perm: 'fin:currency:edit' }

    get<Currency[]>('/fin/currency', () => db(currencies).rows.toSorted((a, b) => a.sort - b.sort))
    put<void, Currency>(
      '/fin/currency',
      ({ body }) => {
        // Trimming and upper case come before the lookup, so ' usd' updates USD instead of adding
        // a second row.
        const code = body.code?.trim().toUpperCase()
        if (!/^[A-Z]{3,8}$/.test(code ?? ''))
          throw new Refusal('币种代码为 3 至 8 位字母', 'The code has 3 to 8 letters')
        if (!body.name?.trim()) throw new Refusal('请填写币种名称', 'Enter the name')
        const old = db(currencies).rows.find((currency) => currency.code === code)
        if (old?.isBase && body.status === 0)
          throw new Refusal('本位币不能停用', 'The base currency stays enabled')
        // A save replaces the whole set of fields: what the body leaves out returns to its
        // default, also on an existing currency. A missing status therefore means enabled.
        const { name, symbol = null, sort = 0, status = 1 } = body
        if (old) db(currencies).update(old.id, { name, symbol, sort, status })
        else db(currencies).insert({ code, name, symbol, sort, status, isBase: 0 })
      },
      editing,
    )

    // Either filter may be left out, and without both the whole table is returned.
    get<ExchangeRate[]>('/fin/currency/rate', ({ query }) =>
      db(rates).rows.filter(
        (rate) =>
          (!query.period || rate.period === Number(query.period)) &&
          (!query.currency || rate.currency === query.currency),
      ),
    )
    get<number | null>('/fin/currency/rate/of', ({ query }) =>
      rateOn(db, query.currency ?? '', query.date ?? ''),
    )
    put<void, ExchangeRate>(
      '/fin/currency/rate',
      ({ body }) => {
        const { currency, period: month } = body
        const rate = Number(body.rate)
        // Written as a negation so that NaN from unreadable input is refused together with zero
        // and negative rates.
        if (!(rate > 0)) throw new Refusal('汇率必须大于 0', 'The rate must be above 0')
        // A currency has one rate a month, so saving the same month again overwrites it.
        const old = db(rates).rows.find((each) => each.currency === currency && each.period === month)
        if (old) old.rate = rate
        else db(rates).insert({ currency, period: month, rate })
      },
      editing,
    )
  },
})

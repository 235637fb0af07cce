import generateConfig from '@v-c/picker/generate/dayjs'
import { DatePicker } from 'antdv-next'
import { zonedDate, type ZonedDate } from '@/utils/date'

/** The kit's date operations, with UTC+08:00 in place of the browser's zone. */
export const zonedPickerConfig: typeof generateConfig = {
  ...generateConfig,
  getNow: () => zonedDate(),
  getFixedDate: (text) => zonedDate(text, ['YYYY-M-DD', 'YYYY-MM-DD']),
  locale: {
    ...generateConfig.locale,
    parse(locale, text, formats) {
      for (const format of formats) {
        if (/wo/i.test(format)) continue
        const date = zonedDate(text, format, true)
        if (date.isValid()) return date.locale(locale.toLowerCase().replace('_', '-'))
      }
      return toZoned(generateConfig.locale.parse(locale, text, formats))
    },
  },
}

/** Keeps what the user sees and drops the browser's zone. */
export function toZoned<T extends ZonedDate | null | undefined>(date: T): T {
  return date ? (zonedDate(date.format('YYYY-MM-DD HH:mm:ss.SSS')).locale(date.locale()) as T) : date
}

/**
 * The date of a text that a page has bound. Servers send more or less than the value format asks for, such
 * as 08:30:00 for HH:mm, which the kit would show as an empty field.
 */
export function dateOfText(text: string, valueFormat?: string): ZonedDate | null {
  const readings = [
    () => zonedDate(text, valueFormat, true),
    () => zonedDate(text),
    () => zonedDate(text, valueFormat),
  ]
  for (const read of readings) {
    const date = read()
    if (date.isValid()) return date
  }
  return null
}

/** The date (also as week, month, quarter and year), range and time pickers. */
export const zonedPickers = DatePicker.generatePicker(zonedPickerConfig)

import { DatePicker } from 'antdv-next'
import { mondayOf, type ZonedDate } from '@/utils/date'
import { mobilePicker } from './mobilePicker'
import { typedPicker } from './typedPicker'
import { zonedPickerConfig } from './zonedPickers'

/** A week is counted in the year of its Thursday. */
export function weekNumber(date: ZonedDate): number {
  const thursday = mondayOf(date).add(3, 'day')
  return Math.floor(thursday.diff(thursday.startOf('year'), 'day') / 7) + 1
}

/** The kit's own weeks begin on Sunday in English. */
export const MondayPicker = mobilePicker(
  typedPicker(
    DatePicker.generatePicker({
      ...zonedPickerConfig,
      locale: {
        ...zonedPickerConfig.locale,
        getWeekFirstDay: () => 1,
        getWeekFirstDate: (_locale, date) => mondayOf(date),
        getWeek: (_locale, date) => weekNumber(date),
      },
    }),
  ),
)

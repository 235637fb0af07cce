/*
 * Turns the next maintenance date into a coloured tag: red once it has passed, orange from seven
 * days before. Without a date, further ahead or for scrapped equipment there is no tag.
 */
import type { Equipment } from '@/api/mes/equipment'
import { EquipmentStatus } from '@/enums'
import { getTodayDate, zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

const SOON_DAYS = 7

export function maintenanceDueTag(
  { status, nextMaintainDate }: Pick<Equipment, 'status' | 'nextMaintainDate'>,
  today = getTodayDate(),
) {
  if (!nextMaintainDate || status === EquipmentStatus.SCRAPPED) return undefined
  // Negative once the date has passed, hence the sign change in the overdue text. Zero means today
  // and is the falsy case below.
  const days = zonedDate(nextMaintainDate).diff(zonedDate(today), 'day')
  if (days < 0) return { color: 'red', text: translate('mes.equipment.overdue', { n: -days }) }
  if (days > SOON_DAYS) return undefined
  const text = days ? translate('mes.equipment.dueAfter', { n: days }) : translate('mes.equipment.dueToday')
  return { color: 'orange', text }
}

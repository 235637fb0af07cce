import { untranslated, type Translate } from '../presentation/wording'
import { formatTimeOfDay, midnight } from '../services/clock'

interface DividerStyle {
  uses24Hour?: boolean
  locale?: string
  t?: Translate
}

/** The older the messages, the more of the date: people read "昨天" and weekdays faster than numbers. */
export function dividerText(
  sent: Date,
  now: Date,
  { uses24Hour, locale = 'zh-CN', t = untranslated }: DividerStyle = {},
): string {
  const time = formatTimeOfDay(sent, uses24Hour, locale)
  if (sent >= midnight(now)) return time
  if (sent >= midnight(now, 1)) return `${t('昨天')} ${time}`
  const isThisYear = sent.getFullYear() === now.getFullYear()
  const day = sent.toLocaleDateString(
    locale,
    sent >= midnight(now, 6)
      ? { weekday: 'long' }
      : { month: 'short', day: 'numeric', year: isThisYear ? undefined : 'numeric' },
  )
  return `${day} ${time}`
}

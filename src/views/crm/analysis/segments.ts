/*
 * Maps a segment's Chinese name to a translated label and a tag colour.
 */
import { translate } from '@/utils/i18n'

/** The server names a segment in Chinese, whatever the user's language. */
const SEGMENTS = new Map([
  ['重要价值客户', ['importantValue', 'gold']],
  ['重要发展客户', ['importantDevelop', 'green']],
  ['重要保持客户', ['importantKeep', 'blue']],
  ['重要挽留客户', ['importantWinback', 'red']],
  ['一般价值客户', ['generalValue', 'cyan']],
  ['一般发展客户', ['generalDevelop', 'lime']],
  ['一般保持客户', ['generalKeep', 'geekblue']],
  ['一般挽留客户', ['generalWinback', 'default']],
])

/**
 * A name outside the map is shown unchanged in the default colour; the empty array lets the
 * destructuring work without an entry.
 */
export function segmentTag(segment: string): { label: string; color: string } {
  const [key, color = 'default'] = SEGMENTS.get(segment) ?? []
  return { label: key ? translate(`crm.analysis.seg.${key}`) : segment, color }
}

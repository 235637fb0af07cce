import { isPlain } from '@/utils/sameContent'

const TIME = /^(\d{4}-\d\d-\d\dT\d\d:\d\d)(:\d\d)?(?:\.\d+)?(?:(Z)|([+-]\d\d):?(\d\d))?$/
const MIDNIGHT = / 00:00:00$/
/** Everything shows UTC+08:00. */
const OFFSET = 8 * 3_600_000

/**
 * Some releases write "2026-03-05T00:00:00" for a day, or a time with its zone. Such texts become the usual "2026-03-05" and
 * "2026-03-05 08:30:00", in place; all others stay as they came. What is called a time keeps it at midnight, too; what is called a date
 * loses it even where it is written as usual.
 */
export function withPlainTimes<Answer>(answer: Answer, name = ''): Answer {
  if (typeof answer === 'string') return plainTime(answer, name.endsWith('Time')) as Answer
  if (!isPlain(answer)) return answer
  const members: Record<string, unknown> = answer
  for (const key of Object.keys(members)) {
    const member = members[key]
    if (typeof member === 'object' ? member : typeof member === 'string' && member[10] === 'T')
      members[key] = withPlainTimes(member, key)
    else if (typeof member === 'string' && key.endsWith('Date')) members[key] = member.replace(MIDNIGHT, '')
  }
  return answer
}

function plainTime(text: string, isTime: boolean): string {
  const [, minute, second = ':00', isUtc, hours, minutes] = TIME.exec(text) ?? []
  if (!minute) return text
  let wall = minute + second
  if (isUtc || hours) {
    const instant = Date.parse(`${wall}${isUtc ?? `${hours}:${minutes}`}`)
    if (Number.isNaN(instant)) return text
    wall = new Date(instant + OFFSET).toISOString().slice(0, 19)
  }
  return wall.endsWith('T00:00:00') && !isTime ? wall.slice(0, 10) : wall.replace('T', ' ')
}

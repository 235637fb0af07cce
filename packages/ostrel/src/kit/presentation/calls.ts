/*
 * Turns the content of a call message into the text of its bubble or a short label for the kind of
 * call. Content comes in two forms, one with a numeric `type` and one with a `result` and
 * `duration`; `outcomeText` tries the number first. Outcomes are worded from the reader's side, so
 * the caller compares the sender with the reader to choose one of two texts.
 */
import { asText, type Fields, type LooseMessage, parseInteger, parseObject, trimmedText } from './content'
import { formatPlaybackTime, twoDigits } from './formats'
import { normalizeUserId } from './people'
import { type Translate, untranslated, worded } from './wording'

export interface CallRecord {
  mediaType: 'audio' | 'video'
  label: string
}

type Outcome = [mine: string, theirs: string]

const CANCELLED: Outcome = ['已取消', '对方已取消']
const REJECTED: Outcome = ['已拒绝', '对方已拒绝']
const OUTCOMES_BY_TYPE: Record<number, Outcome> = { 1: CANCELLED, 2: REJECTED, 3: ['对方正忙', '对方已取消'] }
const OUTCOMES_BY_RESULT: [results: string[], Outcome][] = [
  [['cancelled', 'canceled', 'aborted', 'invite_rollback'], CANCELLED],
  [['rejected', 'system_rejected'], REJECTED],
  [
    ['busy', 'peer_busy', 'device_busy'],
    ['对方忙线中', '忙线未接听'],
  ],
  [['timeout'], ['对方无应答', '未接听']],
  [['answered_elsewhere'], ['已在其他设备接听', '已在其他设备接听']],
  [
    ['start_failed', 'media_failed', 'failed'],
    ['通话失败', '通话失败'],
  ],
]
const COMPLETED_TYPE = 4
const COMPLETED_RESULTS = ['hangup', 'ended', 'end', 'room_ended']

export function callKindLabel(content: unknown, isGroup = false): string {
  const call = parseObject(content)
  // The content alone can mark a group call, even when the caller doesn't say so; its media type
  // is then not looked at.
  if (!call || isGroup || call.scope === 'group' || asText(call.groupId) || asText(call.gid)) {
    return '[音视频通话]'
  }
  const mediaType = trimmedText(call.mediaType).toLowerCase()
  if (mediaType === 'voice' || mediaType === 'audio') return '[语音通话]'
  // The mode matters only when `mediaType` doesn't name voice or video: `voice` with mode 2
  // remains a voice call.
  const mode = parseInteger(call.mode)
  if (mediaType === 'video' || mode === 2) return '[视频通话]'
  return mode === 1 ? '[语音通话]' : '[音视频通话]'
}

export function callRecordLabel(message: LooseMessage, me: unknown, t: Translate = untranslated): CallRecord {
  const call = parseObject(message.content) ?? {}
  const mine = normalizeUserId(message.senderId) === normalizeUserId(me)
  const mediaType = call.mediaType === 'video' || parseInteger(call.mode) === 2 ? 'video' : 'audio'
  // The side is an index into `Outcome`: 0 when the reader sent the message, 1 when the other
  // person did.
  return { mediaType, label: outcomeText(call, mine ? 0 : 1, t) }
}

function outcomeText(call: Fields, side: 0 | 1, t: Translate): string {
  const lasted = (length: unknown) => worded(t, '聊天时长：{p0}', callDuration(length))
  // A missing or unreadable type becomes 0, which has no entry in the table, so the result and
  // duration decide.
  const type = parseInteger(call.type) ?? 0
  if (type === COMPLETED_TYPE) return lasted(call.time)
  if (type in OUTCOMES_BY_TYPE) return t(OUTCOMES_BY_TYPE[type][side])
  const seconds = wholeSeconds(call.duration)
  const result = trimmedText(call.result).toLowerCase()
  // A positive duration outweighs the result: 12 seconds with `failed` is shown as a call of 12
  // seconds. A completed call of no length still shows its duration.
  if (seconds > 0 || COMPLETED_RESULTS.includes(result)) return lasted(seconds)
  const outcome = OUTCOMES_BY_RESULT.find(([results]) => results.includes(result))?.[1]
  // An unknown result falls back to the kind of call.
  return t(outcome?.[side] ?? callKindLabel(call))
}

export function callDuration(value: unknown): string {
  const text = trimmedText(value)
  // Text with a colon counts as already formatted and is kept as it is.
  if (text.includes(':')) return text
  const seconds = wholeSeconds(value)
  // 3725 seconds leave 125 for this part, and the hour, 1, is put in front as two digits. Below
  // 3600 there is no hour part.
  const withinHour = formatPlaybackTime(seconds % 3600)
  return seconds < 3600 ? withinHour : `${twoDigits(Math.floor(seconds / 3600))}:${withinHour}`
}

function wholeSeconds(value: unknown): number {
  // Negative or unreadable values become 0, and fractions are cut off: `12.9` gives 12.
  return Math.max(0, parseInteger(value) ?? 0)
}

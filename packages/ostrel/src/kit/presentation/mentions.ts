import { asText, contentTypeName, finiteNumber, type LooseMessage, parseObject, typedText } from './content'
import { normalizeUserId } from './people'

export interface MentionSegment {
  text: string
  mention: boolean
}

const EVERYONE = '-1'

/** Somebody who is mentioned sees every @name of that message highlighted. */
export function mentionSegments(
  message: LooseMessage,
  me: unknown,
  text = typedText(message.content),
): MentionSegment[] {
  if (!text.includes('@') || !addresses(message, normalizeUserId(me))) return [{ text, mention: false }]
  const segments: MentionSegment[] = []
  let end = 0
  for (const { index, 1: space, 2: token } of text.matchAll(/(^|\s)(@[^\s@]+)/g)) {
    // The match includes the space before the @, which has to stay in the plain piece.
    const start = index + space.length
    if (start > end) segments.push({ text: text.slice(end, start), mention: false })
    segments.push({ text: token, mention: true })
    end = start + token.length
  }
  if (end < text.length) segments.push({ text: text.slice(end), mention: false })
  return segments
}

function addresses(message: LooseMessage, me: string): boolean {
  return (
    me !== '' &&
    (!!message.groupId || /^g_./.test(asText(message.conversationId))) &&
    normalizeUserId(message.senderId) !== me &&
    contentTypeName(message.contentType ?? message.rawContentType) === 'txt' &&
    mentionedIds(message).some((id) => id === EVERYONE || id === me)
  )
}

function mentionedIds(message: LooseMessage): string[] {
  const ex = parseObject(message.ex ?? message.extra)
  const content = parseObject(message.content)
  const everyone = finiteNumber(content?.isAll) === 1 ? [EVERYONE] : undefined
  // The first list found wins, even an empty one; the sources aren't merged.
  const ids = [ex?.mentions, ex?.at, everyone, content?.userIds].find(Array.isArray)
  return ids?.map(normalizeUserId) ?? []
}

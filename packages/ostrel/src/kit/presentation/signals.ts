// Which control signals and notices make a screen load its data again.
import { asText, type Fields, finiteNumber, type LooseMessage, parseObject, trimmedText } from './content'

interface Signal {
  route?: unknown
  content?: unknown
  /** The target. */
  t?: unknown
  /** The frame's data. */
  d?: unknown
}

/**
 * The contact and friend prefixes accept any ending, while the legacy numbers must match to the
 * end: 'evt.friend.added' and 'evt.legacy.7' pass, 'evt.legacy.70' doesn't.
 */
const CONTACT_ROUTE = /^(?:(?:evt|ntf)\.(?:contact|friend)\.|evt\.legacy\.(?:7|10|12|52|100[012])$)/
const MENTION = 'evt.group.mention'
const PROFILE_ROUTES = ['evt.group.name.changed', 'evt.group.avatar.changed']

/**
 * The frame's type counts only when route is null or undefined; an empty route is kept.
 */
export function signalRoute(signal: Signal): string {
  return asText(signal.route ?? parseObject(signal.d)?.type)
}

export function signalGroupId(signal: Signal): string {
  return trimmedText(signalContent(signal).groupId ?? signal.t)
}

export function isContactSignal(signal: Signal): boolean {
  return CONTACT_ROUTE.test(signalRoute(signal))
}

export function isGroupSignalFor(signal: Signal, groupId: unknown): boolean {
  const routes = [MENTION, ...PROFILE_ROUTES, 'evt.group.application.changed']
  return routes.includes(signalRoute(signal)) && signalGroupId(signal) === trimmedText(groupId)
}

export function isGroupInfoSignal(signal: Signal): boolean {
  const route = signalRoute(signal)
  // A mention signal alone is no reason to reload; its content must also carry one of the types
  // that changesProfile accepts.
  if (route === MENTION) return changesProfile(signalContent(signal))
  return route === 'evt.group.invited' || PROFILE_ROUTES.includes(route)
}

export function isGroupInfoNotice({ groupId, contentType, content }: LooseMessage): boolean {
  if (!groupId) return false
  return contentType === 'ntf.group' || (contentType === 'ntf.system' && changesProfile(parseObject(content)))
}

/**
 * Falls back from the signal's content to the frame's, then to an empty object, so callers can
 * read fields without a check.
 */
function signalContent(signal: Signal): Fields {
  return parseObject(signal.content ?? parseObject(signal.d)?.content) ?? {}
}

/** The group was created, renamed or given another avatar. */
function changesProfile(content: Fields | undefined): boolean {
  // Since 0 is a valid type, a missing one becomes -1, which is not in the list.
  return [0, 1, 2].includes(finiteNumber(content?.type) ?? -1)
}

// What group and system notices say, from the reader's point of view.
import { isPlainObject, listOf } from '../../engine/values'
import {
  type Fields,
  firstPresent,
  parseInteger,
  parseJson,
  parseObject,
  readableText,
  trimmedText,
} from './content'
import { memberUserId, normalizeUserId } from './people'
import { namelessMember, type Translate, untranslated } from './wording'

/** A piece of a notice; one that names somebody other than the reader carries that person. */
export interface NoticeSegment {
  text: string
  userId?: string
  name?: string
}

interface Member {
  userId: string
  name: string
}

/** In the texts {p0} is the operator, {p1} the members acted upon and {p2} the new value. */
interface Viewpoints {
  /**
   * templateOf picks among these: byMe if the reader acted, toMe if the reader is among the
   * members, others for everybody else. The anonymous pair serves notices with neither an id nor a
   * name for the operator.
   */
  byMe: string
  toMe: string
  others: string
  anonymousToMe: string
  anonymous: string
}

/**
 * One wording serves every reader here. Types 0, 1 and 4 are missing because templateOf words them
 * by the fields present; a type found nowhere yields undefined.
 */
const PLAIN_NOTICES: Record<number, string> = {
  2: '{p0}修改了群头像',
  3: '{p0}修改了群公告',
  5: '{p0}退出了群聊',
  9: '全体禁言',
  10: '解除全体禁言',
  11: '本群已解散',
  15: '{p0}申请加入群聊',
  16: '消息已撤回',
}

/** These put the members' names in quotes. */
const MEMBER_NOTICES: Record<number, Viewpoints> = {
  6: {
    byMe: '您已将{p1}移出群聊',
    toMe: '您已被{p0}移出群聊',
    others: '{p1}已被{p0}移出群聊',
    anonymousToMe: '您已被移出群聊',
    anonymous: '{p1}已被移出群聊',
  },
  7: {
    byMe: '您已禁言{p1}',
    toMe: '您已被{p0}禁言',
    others: '{p1}已被{p0}禁言',
    anonymousToMe: '您已被禁言',
    anonymous: '{p1}已被禁言',
  },
  8: {
    byMe: '已解除{p1}禁言',
    toMe: '{p0}已解除您的禁言',
    others: '{p0}已解除{p1}禁言',
    anonymousToMe: '已解除您的禁言',
    anonymous: '已解除{p1}禁言',
  },
  12: {
    byMe: '您已成功将群主身份转让给{p1}',
    toMe: '您已被群主转让为新的群主',
    others: '{p0}已将群主身份转让给{p1}',
    anonymousToMe: '您已成为新的群主',
    anonymous: '群主身份已转让给{p1}',
  },
  13: {
    byMe: '您已成功将{p1}设置为管理员',
    toMe: '您已被群主提升为群管理员',
    others: '群主已将{p1}提升为群管理员',
    anonymousToMe: '您已被群主提升为群管理员',
    anonymous: '群主已将{p1}提升为群管理员',
  },
  14: {
    byMe: '您已将{p1}移除群管理员',
    toMe: '您已被群主移除群管理员',
    others: '群主已将{p1}移除群管理员',
    anonymousToMe: '您已被群主移除群管理员',
    anonymous: '群主已将{p1}移除群管理员',
  },
}

const INVITED = '{p0}邀请了{p1}加入群聊'

/**
 * Picks a template, translates it and then fills in people and value. An undefined result means
 * that the record is no notice or has no wording, and lets systemNoticeSegments try its other
 * readings.
 */
export function groupNoticeSegments(
  record: unknown,
  me: unknown = '',
  t: Translate = untranslated,
): NoticeSegment[] | undefined {
  const notice = readNotice(parseObject(record), normalizeUserId(me))
  const template = notice && templateOf(notice)
  if (!notice || !template) return undefined

  // For types without quotes this piece is empty, and joined drops it.
  const quote = { text: notice.type in MEMBER_NOTICES ? '"' : '' }
  // A person without an id stays plain text, and so does the reader, who needs no link. Others
  // carry their id, which also serves as the name if there is none.
  const named = ({ userId, name }: Member, nameless: string, you = t('你')): NoticeSegment => {
    if (!userId) return { text: name || nameless }
    return userId === notice.me ? { text: you } : { text: name || userId, userId, name: name || userId }
  }
  // Chinese keeps the order; English begins with the reader, and has "and" before the last name.
  const comma = t('、')
  const isChinese = comma === '、'
  const isReader = ({ userId }: Member) => Number(userId === notice.me)
  // Sorting a copy leaves the notice's own list alone. The sort is stable, so the reader moves to
  // the front and the others keep their order.
  const members = isChinese ? notice.targets : [...notice.targets].sort((a, b) => isReader(b) - isReader(a))
  // With two members in English, index 1 is already the last and gets "and" instead of a comma.
  const jointBefore = (index: number) => (isChinese || index < members.length - 1 ? comma : ` ${t('和')} `)
  const targets = members.length
    ? members.flatMap((member, index) => [
        { text: index ? jointBefore(index) : '' },
        quote,
        named(member, t('该成员'), t('你').toLowerCase()),
        quote,
      ])
    : [quote, { text: quote.text ? t('该成员') : namelessMember(t) }, quote]
  const values = [[named(notice.operator, namelessMember(t))], targets, [{ text: notice.value }]]
  // Splitting on a captured digit puts text at even places and placeholder numbers at odd ones:
  // '{p0}退出了群聊' gives '', '0', '退出了群聊'. Names and values go in after translation and splitting, so
  // a group renamed to "{p0}" keeps that name.
  const pieces = t(template).split(/\{p([012])\}/)
  return joined(pieces.flatMap((piece, index) => (index % 2 ? values[Number(piece)] : [{ text: piece }])))
}

/**
 * Tries the content as a notice, then its text field, then a call event, and last whatever
 * readable text it holds. An object with none of these still gets a general label.
 */
export function systemNoticeSegments(
  content: unknown,
  me: unknown = '',
  t: Translate = untranslated,
): NoticeSegment[] {
  const object = parseObject(content)
  if (!object) return joined([{ text: readableText(content) }])
  const segments = groupNoticeSegments(object, me, t) ?? groupNoticeSegments(object.text, me, t)
  if (segments) return segments
  const callEvent = trimmedText(object.groupCallEvent).toLowerCase()
  if (callEvent === 'started') return [{ text: t('群通话已开始') }]
  if (callEvent === 'ended') return [{ text: t('群通话已结束') }]
  const text = readableText(object).trim()
  // How a group ended is written by the client itself.
  if (text && object.route === 'ntf.group.lifecycle') return [{ text: t(text) }]
  return [{ text: text || t('系统消息') }]
}

export function systemNoticeText(content: unknown, me: unknown = '', t: Translate = untranslated): string {
  return systemNoticeSegments(content, me, t)
    .map(({ text }) => text)
    .join('')
}

function readNotice(fields: Fields | undefined, me: string) {
  const type = parseInteger(fields?.type)
  const marks = ['oprUserUid', 'oprUserNickname', 'targetMembers', 'groupId']
  // Many contents have a type of their own, so a notice must also have one of these keys. Presence
  // is enough: an empty operator id still counts.
  if (!fields || type === undefined || !marks.some((key) => key in fields)) return undefined
  const operator: Member = {
    userId: normalizeUserId(fields.oprUserUid),
    name: trimmedText(fields.oprUserNickname ?? fields.oprUsername),
  }
  return { type, me, operator, targets: readTargets(fields.targetMembers), value: trimmedText(fields.value) }
}

function readTargets(value: unknown): Member[] {
  // The members may come as a list, as an object that holds the list, or as JSON text of either.
  const parsed = typeof value === 'string' ? parseJson(value) : value
  return listOf(isPlainObject(parsed) ? parsed.targetMembers : parsed)
    .filter(isPlainObject)
    .map((member) => ({
      userId: memberUserId(member),
      name: trimmedText(firstPresent(member, ['nicknameInGroup', 'nickname', 'name'])),
    }))
}

function templateOf(notice: NonNullable<ReturnType<typeof readNotice>>): string | undefined {
  const { type, me, operator, targets, value } = notice
  const hasOperator = !!(operator.userId || operator.name)
  // Without the check on me, an unknown reader would equal an operator whose id is empty.
  const byMe = !!me && operator.userId === me
  const toMe = !!me && targets.some(({ userId }) => userId === me)

  if (type === 0) {
    if (targets.length) return INVITED
    return byMe ? '群聊已创建，邀请朋友开始聊天吧' : '{p0}创建了群聊'
  }
  if (type === 1) return value ? '{p0}修改了群聊名称为 {p2}' : '{p0}修改了群聊名称'
  if (type === 4) {
    // With an operator and members this is an invitation; an operator alone has joined.
    if (hasOperator) return targets.length ? INVITED : '{p0}加入了群聊'
    if (!targets.length) return '有新成员加入了群聊'
    return toMe ? '你加入了群聊' : '{p1}加入了群聊'
  }
  const viewpoints = MEMBER_NOTICES[type]
  if (!viewpoints) return PLAIN_NOTICES[type]
  // This comes first because both anonymous wordings leave out {p0}. A reader who is both operator
  // and member gets the operator's wording.
  if (!hasOperator) return toMe ? viewpoints.anonymousToMe : viewpoints.anonymous
  if (byMe) return viewpoints.byMe
  return toMe ? viewpoints.toMe : viewpoints.others
}

/** Only linked names stand apart. */
function joined(pieces: NoticeSegment[]): NoticeSegment[] {
  const segments: NoticeSegment[] = []
  for (const piece of pieces.filter(({ text }) => text)) {
    const last = segments.at(-1)
    // Text is added to the last segment in place, so segments are pushed as copies; the quote
    // piece is used several times in one notice and would otherwise grow.
    if (last && !last.userId && !piece.userId) last.text += piece.text
    else segments.push({ ...piece })
  }
  return segments
}

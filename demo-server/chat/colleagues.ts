// The colleagues whom nobody has signed in as yet: they read what one writes to them and answer after a moment.
import { readAs } from './hub.ts'
import { post, userOf } from './conversations.ts'
import { answerFriendRequest } from './contacts.ts'
import type { Chat, ChatMessage, FriendRequest, JsonObject } from './types.ts'

type Topic = [pattern: RegExp, answers: string[]]

/**
 * The first pattern that matches decides, so the order matters: the general question at the end
 * would otherwise take '什么时候' with a question mark away from the topic of dates.
 */
const TOPICS: Topic[] = [
  [/谢谢|多谢|感谢|辛苦/, ['不客气，有事随时说。', '应该的。']],
  [/你好|您好|在吗|在不在|早上好|下午好/, ['在的，请说。', '你好，什么事？']],
  [/库存|缺料|还有多少|够不够/, ['我查一下现存量，稍后把数量发你。', '系统里看是够的，我再去库位核对一下。']],
  [/交期|什么时候|几点|多久|哪天/, ['最快明天下午，我确认后回你。', '这周五之前可以，有变化我提前说。']],
  [/审批|批一下|通过|签字/, ['看到了，我这就处理。', '好，我先看下附件再批。']],
  [/发票|付款|对账|报销/, ['单据号发我一下，我核对后回复。', '这笔在本周的付款计划里。']],
  [/质量|不良|检验|退货/, ['先隔离那一批，我让检验员复判。', '把照片和批次号发我，我开不合格单。']],
  [/会议|开会/, ['可以，会议室我来订。', '我那个时间没问题。']],
  [/\?|？|吗|呢/, ['我确认一下再回你。', '应该可以，我核实后告诉你。', '这个我问下同事，十分钟内回复。']],
]
const PLAIN = ['好的，收到。', '明白，我来跟进。', '收到，处理完告诉你。', '好，没问题。']
const ENGLISH = [
  'Got it, I will check and get back to you.',
  'Sure, I am on it.',
  'Thanks, I will let you know by this afternoon.',
]
const ATTACHMENTS: Record<string, string> = {
  img: '图片收到，我看一下。',
  video: '视频收到了。',
  file: '文件收到，我下载看看。',
  voice: '语音听到了，我来安排。',
  loc: '好，我知道这个地方。',
  'x.vemla.card': '好的，我加他。',
  forward: '记录看到了。',
}

/**
 * Attachments and documents are answered by their kind, before any text is looked at.
 */
function answerTo(message: ChatMessage): string {
  const attachment = ATTACHMENTS[message.type]
  if (attachment) return attachment
  if (message.meta.kestoDocument) return '单据收到，我打开看一下。'
  const text = String(message.content.text ?? '')
  // Text of nothing but ASCII characters counts as English, even '123'. Empty text does not match
  // and ends up with the plain answers.
  const answers = /^[\x20-\x7e\s]+$/.test(text)
    ? ENGLISH
    : (TOPICS.find(([pattern]) => pattern.test(text))?.[1] ?? PLAIN)
  // The message's number picks the answer, so it is repeatable: number 5 with four plain answers
  // gives index 1, '明白，我来跟进。'.
  return answers[message.seq % answers.length]!
}

export function startColleagues(chat: Chat, delayMs: number) {
  const timers = new Set<NodeJS.Timeout>()

  // Pending timers are kept so that `stop` can cancel them, and `unref` lets the process end
  // without waiting for them.
  function later(delay: number, task: () => void): void {
    const timer = setTimeout(() => {
      timers.delete(timer)
      task()
    }, delay).unref()
    timers.add(timer)
  }

  const isFree = (userId: string): boolean => userOf(chat, userId).answers

  function say(
    senderId: string,
    to: Pick<ChatMessage, 'groupId' | 'senderId'>,
    id: string,
    text: string,
  ): void {
    // `onMessage` skips what has this mark; without it, colleagues would go on answering each
    // other.
    const meta: JsonObject = { automatic: true }
    const target = to.groupId ?? to.senderId
    const toGroup = to.groupId !== null
    try {
      post(chat, { senderId, target, toGroup, clientMsgId: id, type: 'txt', content: { text }, meta })
    } catch {
      // Muted, removed or blocked meanwhile: a colleague then keeps quiet.
    }
  }

  function answerDirectly(message: ChatMessage, colleague: string): void {
    const { senderId, seq, conversationId } = message
    // Read at half the delay, so the message shows as read before the answer comes.
    later(delayMs / 2, () => readAs(chat, colleague, senderId, conversationId, seq))
    later(delayMs, () => {
      // Looked up when the timer fires, to see what came in since. Of messages 4 and 5 in a row,
      // the timer of 4 finds 5 and stays silent, and that of 5 answers.
      const lines = chat.state.conversations.get(conversationId)!.messages
      // Several messages in a row get one answer.
      if (lines.some((line) => line.seq > seq) || message.revoked) return
      say(colleague, message, `answer-${message.clientMsgId}`, answerTo(message))
    })
  }

  function answerInGroup(message: ChatMessage): void {
    // A group that no longer exists has no members, and so nobody answers.
    const members = [...(chat.state.groups.get(message.groupId!)?.members.keys() ?? [])]
    const others = members.filter((userId) => userId !== message.senderId && isFree(userId))
    const mentions = Array.isArray(message.meta.mentions) ? message.meta.mentions.map(String) : []
    const created = message.type === 'ntf.system' && message.content.type === 0
    const asked = message.type === 'txt' && /\?|？|吗|呢/.test(String(message.content.text ?? ''))
    const mentioned = others.find((userId) => mentions.includes(userId) || mentions.includes('-1'))
    // A mentioned colleague goes first. Otherwise only a question or the notice of type 0 gets an
    // answer, from a member picked by the message's number. With nobody free, the index is NaN and
    // the speaker undefined.
    const speaker = mentioned ?? (asked || created ? others[message.seq % others.length] : undefined)
    if (!speaker) return
    const text = created ? '收到，有事群里说。' : answerTo(message)
    later(delayMs, () => say(speaker, message, `answer-${message.clientMsgId}`, text))
  }

  return {
    onMessage(message: ChatMessage): void {
      if (message.meta.automatic) return
      if (message.groupId) answerInGroup(message)
      else if (message.receiverId !== message.senderId && isFree(message.receiverId!)) {
        answerDirectly(message, message.receiverId!)
      }
    },

    onFriendRequest(request: FriendRequest): void {
      if (!isFree(request.to)) return
      // The request may have been dealt with during the delay, so it is accepted only if it is
      // still in the list.
      later(delayMs, () => {
        const pending = chat.state.friendRequests.includes(request)
        if (pending)
          answerFriendRequest(chat, request.to, { friendId: request.from, requestId: request.id }, true)
      })
    },

    stop(): void {
      for (const timer of timers) clearTimeout(timer)
      timers.clear()
    },
  }
}

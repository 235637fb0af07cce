import { setTimeout as pause } from 'node:timers/promises'
import type { AiChatEvent, AiChatMessage, AiConversation, AiToolResult } from '../../../src/api/ai/chat.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { day, now } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { defineTable } from '../../state.ts'
import { expectFeature, spend } from './config.ts'
import { describeRows, STAND_IN, TOOLS } from './tools.ts'

export const conversations = defineTable<AiConversation & { userId: number }>()
export const chatMessages = defineTable<AiChatMessage & { conversationId: number; result?: AiToolResult }>()

const MOST_ROWS = 100
const PIECE = { characters: 4, ms: 20 }

function ownConversation({ db, user }: Pick<Call, 'db' | 'user'>, id: number) {
  const conversation = db(conversations).get(id)
  if (conversation.userId !== user.id) throw new NotFound()
  return conversation
}

/** Runs the tools whose words the question holds, as far as the user may read their data. */
function lookUp(call: Call, conversationId: number, text: string) {
  const { db, say, can } = call
  const range = { beginDate: day(-29), endDate: day() }
  return TOOLS.filter(({ signs }) => signs.test(text)).map((tool) => {
    const label = say(...tool.label)
    const rows = can(tool.perm) ? tool.rows(seenBy(call), { text, ...range }) : undefined
    const refusal = say(`您没有查看「${label}」的权限`, `You may not read "${label}"`)
    const result = rows
      ? { data: rows.slice(0, MOST_ROWS), total: rows.length, truncated: rows.length > MOST_ROWS }
      : { error: refusal }
    const content = JSON.stringify(tool.dated ? range : {})
    const { id } = db(chatMessages).insert({
      conversationId,
      role: 'TOOL',
      toolName: tool.name,
      toolLabel: label,
      content,
      result,
    })
    const events: AiChatEvent[] = [
      ['status', { tool: tool.name, text: say(`正在查询${label}…`, `Looking up ${label}…`) }],
      ['data', { ...result, tool: tool.name, label, arguments: content, messageId: id }],
    ]
    return { events, rows, text: rows ? describeRows(tool, rows, say) : refusal }
  })
}

function answer(call: Call): void {
  const { db, say, reply } = call
  const conversation = ownConversation(call, call.id)
  const question = String(call.body.content ?? '').trim()
  expectFeature(db, 'CHAT')
  if (!question) throw new Refusal('请输入问题', 'Enter a question')
  const conversationId = conversation.id
  Object.assign(conversation, { title: conversation.title || question.slice(0, 30), updateTime: now() })
  db(chatMessages).insert({ conversationId, role: 'USER', content: question })

  const steps = lookUp(call, conversationId, question)
  const topics = TOOLS.map(({ label }) => say(...label)).join(say('、', ', '))
  const found = steps.length
    ? steps.map(({ text }) => text)
    : [say(`我能回答这些问题：${topics}。`, `I can tell you about: ${topics}.`)]
  const text = [...found, say(...STAND_IN)].join('\n\n')
  const usage = spend(call, 'CHAT', [question, steps.map(({ rows }) => rows)], text)
  const tokens = usage.promptTokens + usage.completionTokens
  const stored = db(chatMessages).insert({
    conversationId,
    role: 'ASSISTANT',
    content: '',
    hasToolCalls: false,
    tokens,
  })

  const pieces = text.match(new RegExp(`[^]{1,${PIECE.characters}}`, 'gu'))!
  const events: AiChatEvent[] = [
    ...steps.flatMap((step) => step.events),
    ...pieces.map((piece): AiChatEvent => ['delta', { text: piece }]),
    ['done', { usage: { ...usage, estimated: true }, cancelled: false }],
  ]
  void stream(reply.hijack().raw, events, (piece) => (stored.content += piece))
}

/** Only what was sent before the user stopped is remembered. */
async function stream(response: Call['reply']['raw'], events: AiChatEvent[], sent: (text: string) => void) {
  response.writeHead(200, { 'content-type': 'text/event-stream; charset=utf-8', 'cache-control': 'no-cache' })
  for (const [name, payload] of events) {
    if (response.destroyed) return
    response.write(`event: ${name}\ndata: ${JSON.stringify(payload)}\n\n`)
    if (name === 'delta') sent(payload.text!)
    await pause(name === 'status' ? 15 * PIECE.ms : PIECE.ms)
  }
  response.end()
}

export default defineModule({
  name: 'ai',
  menus: {
    '/ai': [
      {
        id: 14001,
        name: ['智能对话', 'AI Chat'],
        path: 'chat',
        component: 'ai/chat/index',
        icon: 'MessageOutlined',
        perms: 'ai:chat:use',
        roles: ['staff'],
      },
      {
        id: 14002,
        name: ['识别录入', 'Document Extraction'],
        path: 'extract',
        component: 'ai/extract/index',
        icon: 'ScanOutlined',
        perms: 'ai:extract:use',
        roles: ['staff'],
      },
    ],
  },

  routes({ db, get, post, put, del }) {
    const path = '/ai/chat/conversations'
    const using = { perm: 'ai:chat:use' }
    const messagesOf = (call: Call) => {
      const { id } = ownConversation(call, call.id)
      return db(chatMessages).rows.filter(({ conversationId }) => conversationId === id)
    }

    get<AiConversation[]>(
      path,
      ({ user }) =>
        db(conversations)
          .rows.filter(({ userId }) => userId === user.id)
          .toSorted((a, b) => b.updateTime.localeCompare(a.updateTime) || b.id - a.id),
      using,
    )
    post<AiConversation, { title?: string }>(
      path,
      ({ user, body }) =>
        db(conversations).insert({ title: body.title ?? null, userId: user.id, updateTime: now() }),
      using,
    )
    put<void, { title: string }>(
      `${path}/:id`,
      (call) => void (ownConversation(call, call.id).title = call.body.title),
      using,
    )
    del(
      `${path}/:id`,
      (call) => {
        db(chatMessages).remove(messagesOf(call).map(({ id }) => id))
        db(conversations).remove([call.id])
      },
      using,
    )
    get<AiChatMessage[]>(
      `${path}/:id/messages`,
      (call) => messagesOf(call).map(({ result: _result, ...shown }) => shown),
      using,
    )
    get<AiToolResult>(
      '/ai/chat/messages/:id/data',
      (call) => {
        const { conversationId, result = {} } = db(chatMessages).get(call.id)
        ownConversation(call, conversationId)
        return result
      },
      using,
    )
    post(`${path}/:id/send`, answer, using)
  },
})

/*
 * Builds the turns that a chat shows, in two ways: foldChatHistory makes them from stored
 * messages, and applyChatEvent changes one assistant turn in place as events arrive. Both leave
 * the same shape, so a stored answer and a live one can be shown alike. A stored step has a
 * messageId and no result yet, while a live one gets its result from its data event.
 */
import type { AiChatEvent, AiChatMessage, AiToolResult } from '@/api/ai/chat'
import { AiChatRole } from '@/enums'

/** One tool call. */
export interface Step extends AiToolResult {
  tool: string
  label?: string | null
  /** The progress line, while it runs. */
  status?: string
  arguments?: string | null
  messageId?: number
  running?: boolean
  /** Its result is here; that of a stored step is read when it is first opened. */
  loaded?: boolean
  loading?: boolean
  open?: boolean
}

export interface AssistantTurn {
  kind: 'assistant'
  content: string
  steps: Step[]
  streaming?: boolean
  error?: string
  cancelled?: boolean
  tokens?: number | null
  estimated?: boolean
}

export type Turn = AssistantTurn | { kind: 'user'; content: string }

export const emptyAnswer = (): AssistantTurn => ({ kind: 'assistant', content: '', steps: [] })

/** All that the assistant said and did between two questions is one turn. */
export function foldChatHistory(messages: AiChatMessage[]): Turn[] {
  const turns: Turn[] = []
  for (const { id, role, content, toolName, toolLabel, hasToolCalls, tokens } of messages) {
    if (role === AiChatRole.USER) {
      turns.push({ kind: 'user', content: content ?? '' })
      continue
    }
    // Either a tool message or assistant text can open the turn, so a history that doesn't start
    // with a question still folds.
    if (turns.at(-1)?.kind !== 'assistant') turns.push(emptyAnswer())
    const turn = turns.at(-1) as AssistantTurn
    if (role === AiChatRole.TOOL) {
      turn.steps.push({ tool: toolName ?? '', label: toolLabel, arguments: content, messageId: id })
    } else {
      // Empty parts are dropped before joining, so a message that only calls tools adds no blank
      // lines.
      turn.content = [turn.content, content].filter(Boolean).join('\n\n')
      // A message that goes on to call tools leaves the count alone: 5 tokens with calls, then 9
      // without, gives 9.
      if (!hasToolCalls) turn.tokens = tokens
    }
  }
  return turns
}

export function applyChatEvent(turn: AssistantTurn, ...[name, payload]: AiChatEvent): void {
  if (name === 'delta') turn.content += payload.text ?? ''
  else if (name === 'status') turn.steps.push({ tool: payload.tool, status: payload.text, running: true })
  else if (name === 'error') turn.error = payload.message
  else if (name === 'data') {
    // A failed call stays closed; a result opens its step.
    const finished = { ...payload, running: false, loaded: true, open: !payload.error }
    // Steps are matched by tool name, the latest running one first. A result that no status
    // announced becomes a step of its own.
    const step = turn.steps.findLast(({ tool, running }) => running && tool === payload.tool)
    if (step) Object.assign(step, finished)
    else turn.steps.push(finished)
  } else if (name === 'done') {
    const { promptTokens, completionTokens, estimated } = payload.usage ?? {}
    Object.assign(turn, {
      tokens: (promptTokens ?? 0) + (completionTokens ?? 0),
      estimated,
      cancelled: payload.cancelled,
    })
  }
}

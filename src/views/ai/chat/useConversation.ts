import { computed, onScopeDispose, reactive, ref, shallowRef, type ComputedRef, type Ref } from 'vue'
import {
  createAiConversation,
  getAiMessageData,
  listAiConversationMessages,
  type AiChatEvent,
} from '@/api/ai/chat'
import { sendAiMessage } from '@/api/aiStream'
import { useDirtyGuard } from '@/composables/useDirtyGuard'
import { useLoader, type Loader } from '@/composables/useLoader'
import { translate } from '@/utils/i18n'
import { applyChatEvent, emptyAnswer, foldChatHistory, type Step, type Turn } from './turns'

export interface Conversation {
  /** None for a new chat. */
  currentId: Readonly<Ref<number | undefined>>
  turns: Readonly<Ref<Turn[]>>
  /** Of a stored conversation; nothing can be asked until it is there. */
  history: Loader<unknown, number>
  isReady: ComputedRef<boolean>
  composer: Ref<string>
  sending: ComputedRef<boolean>
  /** Opens a stored conversation, or a new chat; not while an answer is being written. */
  open: (id?: number) => void
  /** For a conversation that has been deleted. */
  forget: (id: number) => void
  sendQuestion: (text: string) => Promise<void>
  stop: () => void
}

export function useConversation(afterAnswer: () => unknown): Conversation {
  const currentId = ref<number>()
  const storedId = ref<number>()
  const turns = ref<Turn[]>([])
  const composer = ref('')
  const running = shallowRef<AbortController>()

  const history = useLoader(listAiConversationMessages, storedId, {
    onLoaded: (messages) => (turns.value = foldChatHistory(messages)),
  })
  const isReady = computed(() => !history.loading.value && !history.failed.value)
  const sending = computed(() => Boolean(running.value))
  const stop = () => running.value?.abort()

  function show(id?: number) {
    currentId.value = storedId.value = id
    turns.value = []
  }

  async function sendQuestion(text: string) {
    const question = text.trim()
    if (!question || sending.value || !isReady.value) return
    const { signal } = (running.value = new AbortController())
    try {
      currentId.value ??= (await createAiConversation()).id
      // Only the question itself leaves the composer, not what has been typed since or instead.
      if (composer.value.startsWith(text)) composer.value = composer.value.slice(text.length)
      await ask(currentId.value, question, signal)
      afterAnswer()
    } finally {
      running.value = undefined
    }
  }

  async function ask(id: number, question: string, signal: AbortSignal) {
    const shown = turns.value
    const answer = reactive({ ...emptyAnswer(), streaming: true })
    shown.push({ kind: 'user', content: question }, answer)
    let hasEnded = false
    const onEvent = (name: string, payload: unknown) => {
      hasEnded ||= name === 'done' || name === 'error'
      applyChatEvent(answer, ...([name, payload ?? {}] as AiChatEvent))
    }
    // A refusal has been shown by now; a stream that breaks is told of in the turn.
    const isRefused = await sendAiMessage(id, question, { onEvent }, signal).then(
      () => false,
      (error: { handled?: boolean }) => Boolean(error?.handled),
    )
    answer.streaming = false
    for (const step of answer.steps) step.running = false
    if (signal.aborted) answer.cancelled = true
    if (hasEnded || signal.aborted) return
    if (isRefused) shown.splice(-2)
    else answer.error = translate('ai.chat.brokenOff')
    composer.value ||= question
  }

  const isTyped = computed(() => composer.value.trim() !== '')
  useDirtyGuard(isTyped, ref(false), () => (composer.value = ''))
  onScopeDispose(stop)

  return {
    currentId,
    turns,
    history,
    isReady,
    composer,
    sending,
    open: (id) => void (sending.value || (id && id === currentId.value) || show(id)),
    forget(id) {
      if (id !== currentId.value) return
      stop()
      show()
    },
    sendQuestion,
    stop,
  }
}

export async function toggleData(step: Step): Promise<void> {
  step.open = !step.open
  if (!step.open || step.loaded || step.loading) return
  step.loading = true
  try {
    const { data, total, truncated, error } = await getAiMessageData(step.messageId!)
    Object.assign(step, { data, total, truncated, error, loaded: true })
  } finally {
    // An empty card would read as an empty result.
    Object.assign(step, { loading: false, open: step.open && step.loaded })
  }
}

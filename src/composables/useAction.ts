import { shallowReactive, type Ref } from 'vue'
import { isHandled, isOutcomeUnknown, markHandled } from '@/api/client'
import type { DialogSettings } from '@/modalKit'
import { forms } from '@/stores/unsavedForms'
import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { shownLists } from '@/utils/shownLists'
import { maySendAgain, tellOfLostAnswer } from './lostAnswers'

export type Confirmation = string | DialogSettings | null | undefined

export interface ActionOptions<Args extends unknown[], Result> {
  /** The question, or the whole dialog; a function that gives nothing runs the call at once. */
  confirm?: Confirmation | ((...args: Args) => Confirmation)
  /** The message key of the toast, or a function that gives its text; null or an empty text shows none. */
  successKey?: string | null | false | ((result: Result, ...args: Args) => string | null | undefined)
  /** Whatever follows a success. Should it fail, the action is done all the same. */
  reload?: (result: Result, ...args: Args) => unknown
  loading?: Ref<boolean>
}

export interface Action<Args extends unknown[], Result> {
  /** Gives undefined when the user declines. */
  (...args: Args): Promise<Result | undefined>
  /** Whether a call that begins with these arguments is under way; without any, whether any is. */
  isRunning: (...args: Partial<Args>) => boolean
}

/** A fast server has answered the first click before the second one comes. */
const DOUBLE_CLICK = 400

/**
 * A call that changes something: asks first when it should, says that it worked and reloads. Repeated with the same
 * arguments while it asks or runs, or by a double click, it joins the first call.
 */
export function useAction<Args extends unknown[], Result>(
  call: (...args: Args) => Promise<Result>,
  options: ActionOptions<Args, Result> = {},
): Action<Args, Result> {
  const { confirm, successKey = 'common.msg.operationSuccess', reload, loading } = options
  const running = shallowReactive(new Set<Args>())
  /** Calls that may have worked, though no answer came. */
  let unanswered: Args[] = []
  let attempts: { args: Args; outcome: Promise<Result | undefined>; until: number }[] = []

  async function run(args: Args, onAnswer?: () => void): Promise<Result> {
    const lost = unanswered.find((sent) => isSame(sent, args))
    if (lost) {
      if (!(await maySendAgain())) return markHandled(new Error('Not sent again'))
      unanswered = unanswered.filter((sent) => sent !== lost)
    }
    running.add(args)
    if (loading) loading.value = true
    try {
      const result = await call(...args)
      onAnswer?.()
      await finish(result, args)
      return result
    } catch (error) {
      if (isOutcomeUnknown(error)) {
        unanswered.push(args)
        tellOfLostAnswer()
        if (![...forms].some(({ dirty }) => dirty.value)) shownLists().reload()
      }
      throw error
    } finally {
      running.delete(args)
      if (loading) loading.value = running.size > 0
    }
  }

  async function finish(result: Result, args: Args): Promise<void> {
    try {
      const text =
        typeof successKey === 'function' ? successKey(result, ...args) : successKey && translate(successKey)
      if (text) message.success(text)
      await reload?.(result, ...args)
    } catch (error) {
      if (!isHandled(error)) console.error(error)
    }
  }

  function ask(question: string | DialogSettings, args: Args): Promise<Result | undefined> {
    return new Promise((resolve) => {
      let sent: Promise<Result> | undefined
      modal.confirm({
        ...(typeof question === 'string' ? { title: question } : question),
        // The dialog stays open, and busy, until the server has answered; a failure lets the user try again.
        onOk: () =>
          new Promise<void>((close, stayOpen) => {
            sent = run(args, close)
            sent.then(resolve, stayOpen)
          }),
        // Leaving the page closes the dialog even while the call runs.
        onCancel: () => resolve(sent?.catch(() => undefined)),
      })
    })
  }

  function action(...args: Args): Promise<Result | undefined> {
    const now = performance.now()
    attempts = attempts.filter(({ until }) => until > now)
    const first = attempts.find((attempt) => isSame(attempt.args, args))
    if (first) return first.outcome

    const question = typeof confirm === 'function' ? confirm(...args) : confirm
    const attempt = { args, outcome: question ? ask(question, args) : run(args), until: Infinity }
    attempts.push(attempt)
    attempt.outcome.then(
      () => (attempt.until = question ? 0 : now + DOUBLE_CLICK),
      () => (attempt.until = 0),
    )
    return attempt.outcome
  }

  const isRunning = (...first: Partial<Args>) =>
    [...running].some((args) => isSame(args.slice(0, first.length), first))

  return Object.assign(action, { isRunning })
}

const isPlain = (value: unknown): value is Record<string, unknown> =>
  Array.isArray(value) || (value != null && Object.getPrototypeOf(value) === Object.prototype)

/** By content, since a reloaded row is a new object; a button's handler gets a new event with every click. */
function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other) || (one instanceof Event && other instanceof Event)) return true
  if (!isPlain(one) || !isPlain(other)) return false
  return Object.keys({ ...one, ...other }).every((name) => isSame(one[name], other[name]))
}

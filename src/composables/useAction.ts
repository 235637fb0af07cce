import { nextTick, shallowReactive, type Ref } from 'vue'
import { isHandled, isRefusal, markHandled } from '@/api/client'
import type { DialogSettings } from '@/modalKit'
import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { nameOf } from '@/utils/recordName'
import { isPlain, isSameContent } from '@/utils/sameContent'
import { isFromSource, latest, renewShown } from '@/utils/stored'
import { useInputScope } from './inputScope'
import { sendingSafely } from './lostAnswers'
import { lookAt, lookAtDecided, useOpenDetail, type Look, type Standing, type State } from './lookAt'

export type Confirmation = string | DialogSettings | null | undefined

type Ids = number[]

export interface ActionOptions<Args extends unknown[], Result> extends Standing {
  /** The question, or the whole dialog; a function that gives nothing runs the call at once. */
  confirm?: Confirmation | ((...args: Args) => Confirmation)
  /**
   * For a step that approves, posts or accepts what the screen shows: that is read again meanwhile, and what a colleague has
   * changed must be seen before anybody can say yes to it. True means the records among the arguments, else the open detail.
   * Elsewhere, where the arguments are only numbers, a function gives the record itself, as the page has read it. What deletes
   * or cancels, by a question with a red button, does the same by itself. Several ticked rows are always handed over themselves:
   * a list of their numbers would stay as it was at the first click.
   */
  decides?: Ids extends Args[number] ? never : true | (() => object | null | undefined)
  /** The message key of the toast, or a function that gives its text; null or an empty text shows none. */
  successKey?: string | null | false | ((result: Result, ...args: Args) => string | null | undefined)
  /** Whatever follows a success. Should it fail, the action is done all the same. */
  reload?: (result: Result, ...args: Args) => unknown
  loading?: Ref<boolean>
}

export interface Action<Args extends unknown[], Result> {
  /** Gives undefined when the user declines, or when the action turns out to be out of date. */
  (...args: Args): Promise<Result | undefined>
  /** Whether a call that begins with these arguments is under way; without any, whether any is. */
  isRunning: (...args: Partial<Args>) => boolean
}

/** A fast server has answered the first click before the second one comes. */
const DOUBLE_CLICK = 400
/** What has stood on the screen for less, nobody has read: a click was on its way, or is the second one of two. */
const GLANCE = 500

/**
 * A call that changes something: asks first when it should, says that it worked and reloads. Repeated with the same
 * arguments while it asks or runs, or by a double click, it joins the first call. After a refusal the page shows what is
 * true now.
 */
export function useAction<Args extends unknown[], Result>(
  call: (...args: Args) => Promise<Result>,
  options: ActionOptions<Args, Result> = {},
): Action<Args, Result> {
  const { confirm, decides, successKey = 'common.msg.operationSuccess', reload, loading } = options
  const running = shallowReactive(new Set<Args>())
  const { send } = sendingSafely()
  const inputs = useInputScope()
  const detail = useOpenDetail()
  /** Whether the last refusal has brought something new onto the screen. */
  let hasScreenChanged = false
  let attempts: { args: Args; outcome: Promise<Result | undefined>; until: number }[] = []

  async function run(args: Args, onAnswer?: () => void): Promise<Result> {
    running.add(args)
    if (loading) loading.value = true
    try {
      const result = await send(() => call(...args), subjectOf(args))
      onAnswer?.()
      await finish(result, args)
      return result
    } catch (error) {
      hasScreenChanged = isRefusal(error) && (await renewShown())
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

  const questionFor = (args: Args): Confirmation =>
    typeof confirm === 'function' ? confirm(...args) : confirm

  /** What the user looks at when deciding. */
  function lookAtSubject(args: Args): Look {
    const given = typeof decides === 'function' ? [decides()].flat() : args.flat()
    const records = detail && !given.some(isFromSource) ? [detail.answer()] : given
    return decides ? lookAtDecided(records, options) : lookAt(records, options)
  }

  /** A question goes when what it is about has changed: the next one is about that as it is now. */
  function ask(question: string | DialogSettings, args: Args): Promise<Result | undefined> {
    return new Promise((resolve) => {
      const look = lookAtSubject(args)
      const isWeighed = Boolean(decides) || (isRemoval(question) && look.state() !== undefined)
      let isOpen = true
      let sent: Promise<Result> | undefined

      async function check(): Promise<void> {
        const state = await look.again()
        if (state === 'same') return
        if (isOpen && !sent) {
          isOpen = false
          tellChange(state, args, look)
          withdraw()
        }
        await markHandled(new Error('Not as it was shown'))
      }

      /** The dialog stays open, and busy, until the server has answered; a failure lets the user try again. */
      const answer = (close: () => void, stayOpen: (error: unknown) => void) => {
        sent = run(args, close)
        sent.then(resolve, (error: unknown) => {
          sent = undefined
          // What was asked about may be no longer so.
          const hasMovedOn = hasScreenChanged && look.state() !== 'same'
          if (!isRefusal(error) || !hasMovedOn) return stayOpen(error)
          close()
          resolve(undefined)
        })
      }

      const withdraw = modal.confirm({
        ...settingsOf(question),
        onOk: () => (isWeighed ? check().then(() => new Promise<void>(answer)) : new Promise<void>(answer)),
        // Leaving the page closes the dialog even while the call runs.
        onCancel() {
          isOpen = false
          resolve(sent?.catch(() => undefined))
        },
      })
      if (isWeighed) check().catch(() => undefined)
    })
  }

  /** Without a question, the next click counts. */
  async function runIfCurrent(args: Args): Promise<Result | undefined> {
    running.add(args)
    const look = lookAtSubject(args)
    const state = await look.again().finally(() => running.delete(args))
    if (state === 'same') return run(args)
    tellChange(state, args, look)
    // A click that was on its way joins this one.
    await new Promise((resolve) => setTimeout(resolve, GLANCE))
    return undefined
  }

  /** What the pressed button hands over may stand only in the answer, so it is pressed again then. */
  async function actWhenFilled(args: Args): Promise<Result | undefined> {
    if (isRunning(...args)) return undefined
    const button = pressedButton()
    running.add(args)
    const isStillWanted = await inputs.top().filled()
    running.delete(args)
    // A button that shows its progress can be pressed once more after this.
    await nextTick()
    if (!isStillWanted || (button && !button.isConnected)) return undefined
    if (!button) return action(...args)
    button.click()
    return undefined
  }

  function action(...args: Args): Promise<Result | undefined> {
    const now = performance.now()
    attempts = attempts.filter(({ until }) => until > now)
    const first = attempts.find((attempt) => isSame(attempt.args.map(latestOf), args.map(latestOf)))
    if (first) return first.outcome

    const question = questionFor(args)
    // What was typed beside the button has no part in deleting or cancelling something.
    const fields = isRemoval(question) ? undefined : inputs.top()
    if (fields?.isFilling()) return actWhenFilled(args)
    if (fields?.showRefusal()) return Promise.resolve(undefined)
    const start = () => (decides ? runIfCurrent(args) : run(args))
    // Whoever does something else in between, as by a switch, means the next click.
    attempts = attempts.filter(({ until }) => until === Infinity)
    const attempt = { args, outcome: question ? ask(question, args) : start(), until: Infinity }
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

const isRemoval = (question: Confirmation) => typeof question === 'object' && question?.okType === 'danger'

/** A row as it is now; other arguments stay. */
const latestOf = (arg: unknown) => (isFromSource(arg) ? (latest(arg) ?? arg) : arg)

/** The page shows by now what has changed, and what is done next counts. */
const tellChange = (state: State, args: readonly unknown[], look: Look) =>
  message.warning(state === 'gone' ? goneText(args) : changedText(args, look))

/** Of several records, those that are left can be tried again. */
function goneText(args: readonly unknown[]): string {
  const gone = args.some(Array.isArray) ? args.flat().filter((row) => isFromSource(row) && !latest(row)) : []
  const names = namesOf(gone as object[])
  return names ? translate('common.msg.someGone', { names }) : translate('common.msg.recordGone')
}

/** Ticked rows may stand on other pages, where their change doesn't meet the eye. */
function changedText(args: readonly unknown[], look: Look): string {
  const names = args.some(Array.isArray) && namesOf(look.changed().map(latestOf) as object[])
  return names ? translate('common.msg.someChanged', { names }) : translate('common.msg.changedMeanwhile')
}

const namesOf = (records: readonly object[]) =>
  records.flatMap((record) => nameOf(record) ?? []).join(translate('components.excel.listSep'))

/** A menu has closed by the time that it could be used again. */
function pressedButton(): HTMLElement | null {
  const { event } = window
  if (event?.type !== 'click') return null
  return (event.target as Element).closest<HTMLElement>('button:not([role=menuitem])')
}

/** A button's handler gets a new event with every click. */
const withoutEvents = (args: readonly unknown[]) => args.filter((arg) => !(arg instanceof Event))

/**
 * What a lost answer was about: ids and records, else the first id in what was typed. Whoever corrects the rest still means the
 * same.
 */
function subjectOf(args: readonly unknown[]): unknown[] {
  const given = withoutEvents(args).flat()
  const named = given.filter((arg) => !isPlain(arg) || isFromSource(arg))
  const ids = named.map((arg) => (isFromSource(arg) ? ((arg as { id?: unknown }).id ?? arg) : arg))
  return ids.length ? ids : idsIn(given).slice(0, 1)
}

const idsIn = (typed: object): unknown[] =>
  Object.entries(typed).flatMap(([name, value]) => {
    if (/^id$|Ids?$/.test(name)) return value as unknown
    return isPlain(value) ? idsIn(value) : []
  })

/** By content, since a reloaded row is a new object. */
const isSame = (one: readonly unknown[], other: readonly unknown[]) =>
  isSameContent(withoutEvents(one), withoutEvents(other))

const settingsOf = (question: string | DialogSettings): DialogSettings =>
  typeof question === 'string' ? { title: question } : question

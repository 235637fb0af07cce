import { message as kit } from 'antdv-next'
import type { DialogKind, DialogSettings } from '@/modalKit'

/** How each question asked on this page is taken back. */
const questions = new Set<() => void>()

/** Dialogs are much code for what no first screen shows, so they come right after it. */
const opener =
  (kind: DialogKind) =>
  /** The result takes a question back as if it had been cancelled. */
  (settings: DialogSettings): (() => void) => {
    let close: (() => void) | undefined
    const withdraw = () => close?.()
    const afterClose = () => {
      questions.delete(withdraw)
      settings.afterClose?.()
    }
    questions.add(withdraw)
    import('@/modalKit').then(
      ({ showDialog }) => {
        if (kind !== 'confirm') showDialog(kind, { ...settings, afterClose })
        else if (questions.has(withdraw)) close = showDialog(kind, { ...settings, afterClose })
        else settings.onCancel?.()
      },
      // Without the dialog nobody can agree.
      () => settings.onCancel?.(),
    )
    return () => {
      withdraw()
      questions.delete(withdraw)
    }
  }

/** A question belongs to what was on screen when it was asked. */
export function withdrawQuestions(): void {
  for (const withdraw of questions) withdraw()
  questions.clear()
}

/** The kit's feedback functions; the root component gives them the theme and the language. */
const modal = {
  confirm: opener('confirm'),
  info: opener('info'),
  success: opener('success'),
  warning: opener('warning'),
  error: opener('error'),
}

type Settings = Parameters<typeof kit.open>[0]
type Show = typeof kit.success

const settingsOf = ([content, duration, onClose]: Parameters<Show>): Settings =>
  content && typeof content === 'object' && 'content' in content
    ? content
    : { content, ...(typeof duration === 'function' ? { onClose: duration } : { duration, onClose }) }

/** It appears over the main menu, where people go on after saving. */
const showPassing: Show = (...given) => {
  const settings = settingsOf(given)
  const style = settings.onClick ? settings.style : { pointerEvents: 'none' as const, ...settings.style }
  return kit.success({ ...settings, style })
}

/** In seconds. Chinese says more with each character. */
function readingTime(text: unknown): number {
  if (typeof text !== 'string') return 3
  const chinese = text.match(/\p{Script=Han}/gu)?.length ?? 0
  return 3 + Math.floor(chinese / 6 + (text.length - chinese) / 15)
}

/** What went wrong is often told only here. */
const showUntilRead =
  (kind: 'warning' | 'error'): Show =>
  (...given) => {
    const settings = settingsOf(given)
    return kit[kind]({ ...settings, duration: settings.duration ?? readingTime(settings.content) })
  }

const message: typeof kit = {
  ...kit,
  success: showPassing,
  warning: showUntilRead('warning'),
  error: showUntilRead('error'),
}

export { message, modal }

import { message } from 'antdv-next'
import type { DialogKind, DialogSettings } from '@/modalKit'

/** How each question asked on this page is taken back. */
const questions = new Set<() => void>()

/** Dialogs are much code for what no first screen shows, so they come right after it. */
const opener =
  (kind: DialogKind) =>
  (settings: DialogSettings): void => {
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

export { message, modal }

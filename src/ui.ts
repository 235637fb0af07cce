import { message, type Modal } from 'antdv-next'

type Opener = (options: Parameters<typeof Modal.confirm>[0]) => void

/** Dialogs are much code for what no first screen shows, so they come right after it. */
const opener =
  (kind: 'confirm' | 'info' | 'success' | 'warning' | 'error'): Opener =>
  (options) => {
    import('@/modalKit').then(
      ({ Modal }) => Modal[kind](options),
      // Without the dialog nobody can agree.
      () => options.onCancel?.(),
    )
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

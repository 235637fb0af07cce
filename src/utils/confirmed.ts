import type { DialogSettings } from '@/modalKit'
import { modal } from '@/ui'

/** Asks a question and answers whether the user agreed. */
export const confirmed = (question: DialogSettings): Promise<boolean> =>
  new Promise((resolve) => {
    modal.confirm({ ...question, onOk: () => resolve(true), onCancel: () => resolve(false) })
  })

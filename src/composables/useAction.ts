import type { Ref } from 'vue'
import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'

type DialogSettings = Parameters<typeof modal.confirm>[0]
type Confirmation = string | DialogSettings | null | undefined

interface ActionOptions<Args extends unknown[], Result> {
  /** The question, or the whole dialog; a function that gives nothing runs the call at once. */
  confirm?: Confirmation | ((...args: Args) => Confirmation)
  /** The message key of the toast, or a function that gives its text; null or an empty text shows none. */
  successKey?: string | null | false | ((result: Result, ...args: Args) => string | null | undefined)
  reload?: (result: Result, ...args: Args) => unknown
  loading?: Ref<boolean>
}

/** A call that changes something: asks first when it should, says that it worked and reloads. */
export function useAction<Args extends unknown[], Result>(
  call: (...args: Args) => Promise<Result>,
  options: ActionOptions<Args, Result> = {},
): (...args: Args) => Promise<Result | undefined> {
  const { confirm, successKey = 'common.msg.operationSuccess', reload, loading } = options

  async function run(...args: Args): Promise<Result> {
    if (loading) loading.value = true
    try {
      const result = await call(...args)
      const text =
        typeof successKey === 'function' ? successKey(result, ...args) : successKey && translate(successKey)
      if (text) message.success(text)
      await reload?.(result, ...args)
      return result
    } finally {
      if (loading) loading.value = false
    }
  }

  return (...args) => {
    const question = typeof confirm === 'function' ? confirm(...args) : confirm
    if (!question) return run(...args)
    const settings = typeof question === 'string' ? { title: question } : question
    return new Promise((resolve) => {
      modal.confirm({
        ...settings,
        // The dialog stays open, and busy, until the promise settles; a failure lets the user try again.
        onOk: async () => resolve(await run(...args)),
        onCancel: () => resolve(undefined),
      })
    })
  }
}

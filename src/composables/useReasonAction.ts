import { reactive } from 'vue'
import { markHandled } from '@/api/client'
import { translate } from '@/utils/i18n'
import { useAction, type Action, type ActionOptions, type Confirmation } from './useAction'

interface ReasonOptions<Args extends unknown[], Result> extends ActionOptions<Args, Result> {
  /** The title, or the whole dialog; its `content` stands above the field. */
  confirm: NonNullable<Confirmation> | ((...args: Args) => NonNullable<Confirmation>)
  label?: string
  placeholder?: string
  /** True, or the message for an empty field. */
  required?: boolean | string
  maxLength?: number
}

/**
 * An action whose question takes a typed reason, which the call gets first, trimmed. Until it has been sent, the text waits
 * for the record's next question: this one closes when somebody else was faster.
 */
export function useReasonAction<Args extends unknown[], Result>(
  call: (reason: string, ...args: Args) => Promise<Result>,
  options: ReasonOptions<Args, Result>,
): Action<Args, Result> {
  const { confirm, placeholder, required = false, maxLength = 500 } = options
  const label = options.label ?? translate('common.field.remark')
  const reason = reactive({ text: '', error: '', label, placeholder, maxLength, required: Boolean(required) })

  let subject: string | undefined

  async function send(...args: Args): Promise<Result> {
    const text = reason.text.trim()
    if (text || !required) {
      const result = await call(text, ...args)
      subject = undefined
      return result
    }
    reason.error = required === true ? translate('common.rule.required', { name: label }) : required
    return markHandled(new Error(reason.error))
  }

  return useAction(send, {
    ...options,
    confirm(...args) {
      const question = typeof confirm === 'function' ? confirm(...args) : confirm
      const asked = args.flat().map(idOf).join()
      Object.assign(reason, { text: asked === subject ? reason.text : '', error: '' })
      subject = asked
      return { ...(typeof question === 'string' ? { title: question } : question), reason }
    },
  })
}

const idOf = (arg: unknown) => (arg && typeof arg === 'object' ? (arg as { id?: unknown }).id : arg)

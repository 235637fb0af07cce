import type { FormProps } from 'antdv-next'
import { translate } from './i18n'
import { formatDecimal } from './number'

type Rules = NonNullable<FormProps['rules']>[string]

export const mustBeEmail = () => [{ type: 'email' as const, message: translate('common.rule.email') }]

// These take the key of the message.

export const required = (message: string) => ({ required: true, message: translate(message) })

/** Blanks alone don't count. */
export const notBlank = (message: string) => ({ ...required(message), whitespace: true })

/** The code of a master record. */
export const codeRules = (missing: string, pattern: string): Rules => [
  required(missing),
  { pattern: /^[A-Za-z0-9_-]{1,32}$/, message: translate(pattern) },
]

/** For the end of a range of days or months, with `<recheck-on>`; an empty start or end is left to other rules. */
export const notBefore = <Value extends string | number>(
  start: () => Value | null | undefined,
  message: string,
) => ({
  async validator(_rule: unknown, end: Value | null | undefined) {
    const first = start()
    if (end && first && end < first) throw new Error(translate(message))
  },
})

/**
 * For a line's quantity that colleagues leave less and less of. Its field's own `max` says so at once, but only while the line
 * is drawn.
 */
export const atMost = (max = Infinity) => ({
  async validator(_rule: unknown, value: unknown) {
    if (Number(value) > max) {
      throw new Error(translate('common.rule.atMost', { max: formatDecimal(max, 10) }))
    }
  },
})

// These take the key of the field's name.

export const mustEnter = (name: string) => [{ required: true, message: enter(name) }]

/** Blanks alone don't count. */
export const mustWrite = (name: string) => [{ required: true, whitespace: true, message: enter(name) }]

export const mustSelect = (name: string) => [
  { required: true, message: translate('common.rule.requiredSelect', { name: translate(name) }) },
]

const enter = (name: string) => translate('common.rule.required', { name: translate(name) })

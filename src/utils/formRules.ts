import type { FormProps } from 'antdv-next'
import { translate } from './i18n'

type Rules = NonNullable<FormProps['rules']>[string]

/** The code of a master record; both arguments are keys of messages. */
export const codeRules = (required: string, pattern: string): Rules => [
  { required: true, message: translate(required) },
  { pattern: /^[A-Za-z0-9_-]{1,32}$/, message: translate(pattern) },
]

// Each of the following takes the message key of the field's name.

export const mustEnter = (name: string) => [{ required: true, message: enter(name) }]

/** Blanks alone don't count. */
export const mustWrite = (name: string) => [{ required: true, whitespace: true, message: enter(name) }]

export const mustSelect = (name: string) => [
  { required: true, message: translate('common.rule.requiredSelect', { name: translate(name) }) },
]

const enter = (name: string) => translate('common.rule.required', { name: translate(name) })

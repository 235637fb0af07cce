import type { FormProps } from 'antdv-next'
import { translate } from './i18n'

type Rules = NonNullable<FormProps['rules']>[string]

/** The code of a master record; both arguments are keys of messages. */
export const codeRules = (required: string, pattern: string): Rules => [
  { required: true, message: translate(required) },
  { pattern: /^[A-Za-z0-9_-]{1,32}$/, message: translate(pattern) },
]

import { translate } from '@/utils/i18n'

// Each takes the message key of the field's name.

export const mustEnter = (name: string) => [{ required: true, message: enter(name) }]

/** Blanks alone don't count. */
export const mustWrite = (name: string) => [{ required: true, whitespace: true, message: enter(name) }]

export const mustSelect = (name: string) => [
  { required: true, message: translate('common.rule.requiredSelect', { name: translate(name) }) },
]

const enter = (name: string) => translate('common.rule.required', { name: translate(name) })

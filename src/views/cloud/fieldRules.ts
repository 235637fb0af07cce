import { translate } from '@/utils/i18n'

/** The rules of a required field whose value must pass a test. */
export const requires = <Value>(isValid: (value: Value) => unknown, messageKey: string) => [
  {
    required: true,
    async validator(_rule: unknown, value: Value) {
      if (!isValid(value)) throw new Error(translate(messageKey))
    },
  },
]

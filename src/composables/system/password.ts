import type { FormItemProps } from 'antdv-next'
import { useConfigStore } from '@/stores/config'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { complexityRule, fitsPolicy, randomPassword } from '@/utils/system/password'

/** Rules for the field of a new password; what the server asks is read anew at every check. */
export function getPasswordRules(
  required = translate('login.inputPassword'),
): NonNullable<FormItemProps['rules']> {
  return [
    { required: true, message: required },
    {
      validator: async (_rule, value?: string) => {
        if (value && !fitsPolicy(value, useConfigStore())) throw new Error(getPasswordHint())
      },
    },
  ]
}

export function getPasswordHint(): string {
  const config = useConfigStore()
  return translate('components.password.hint', {
    min: config.passwordMinLength,
    rule: translate(`components.password.${complexityRule(config).textKey}`),
  })
}

/** A random password that the server accepts; it is also put on the clipboard where the browser allows it. */
export async function generatePassword(): Promise<string> {
  const password = randomPassword(useConfigStore())
  try {
    await navigator.clipboard.writeText(password)
    message.success(translate('components.password.copied'))
  } catch {
    message.info(translate('components.password.copyManually'))
  }
  return password
}

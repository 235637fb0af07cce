import { translate } from '@/utils/i18n'

export const templateKindOptions = () =>
  (['PURCHASE', 'SALES', 'GENERAL'] as const).map((value) => ({
    value,
    label: translate(`contractTemplate.kinds.${value}`),
  }))

/** Built-in templates are named by their kind, in the user's language. */
export const templateName = (template: { name: string; kind: string; builtIn?: boolean }): string =>
  template.builtIn ? translate(`contractTemplate.builtInNames.${template.kind}`) : template.name

import { translate } from '@/utils/i18n'

export const TEMPLATE_KINDS = ['PURCHASE', 'SALES', 'GENERAL'] as const

/** Built-in templates are named by their kind, in the user's language. */
export const templateName = (template: { name: string; kind: string; builtIn?: boolean }): string =>
  template.builtIn ? translate(`contractTemplate.builtInNames.${template.kind}`) : template.name

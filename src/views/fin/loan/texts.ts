/*
 * Translates loan texts by keys relative to fin.loan.
 */
import { translate } from '@/utils/i18n'

export const text = (key: string, values?: Record<string, unknown>) => translate(`fin.loan.${key}`, values)

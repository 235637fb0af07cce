import { message } from '@/ui'
import { translate } from '@/utils/i18n'

export const absoluteLink = (url: string): string => new URL(url, location.origin).href

/** Answers false, having said so, where the browser refuses. */
export async function copyLink(url: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(absoluteLink(url))
    message.success(translate('cloud.copied'))
    return true
  } catch {
    message.info(translate('cloud.noCopy'))
    return false
  }
}

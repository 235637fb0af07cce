import type { ImPlatform } from '@/enums'
import { translate } from '@/utils/i18n'

export interface ImPlatformInfo {
  value: string
  readonly label: string
  /** One character for the badge. */
  readonly short: string
  color: string
}

/** Texts are read on use: this file may load before the chosen language's tables do. */
function platform(value: ImPlatform, textKey: string, color: string): ImPlatformInfo {
  return {
    value,
    color,
    get label() {
      return translate(`components.im.${textKey}`)
    },
    get short() {
      return translate(`components.im.${textKey}Short`)
    },
  }
}

/** The office platforms that accounts can be bound to, in the order of all lists. */
export const IM_PLATFORMS = [
  platform('DINGTALK', 'dingtalk', '#1677ff'),
  platform('WECOM', 'wecom', '#07c160'),
  platform('FEISHU', 'feishu', '#00b2a9'),
]

export function getImPlatform(value: string): ImPlatformInfo {
  return (
    IM_PLATFORMS.find((known) => known.value === value) ?? { value, label: value, short: '?', color: '#999' }
  )
}

/** The platform whose own client shows this page. */
export function detectImPlatform(): ImPlatform | undefined {
  const { userAgent } = navigator
  if (/DingTalk/i.test(userAgent)) return 'DINGTALK'
  if (/wxwork/i.test(userAgent)) return 'WECOM'
  return /Lark|Feishu/i.test(userAgent) ? 'FEISHU' : undefined
}

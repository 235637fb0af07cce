/*
 * Turns the saved settings of a chat platform into values a form can edit, and tells how the form
 * differs from platform to platform. The saved settings may be partial or absent, and each missing
 * value gets a default here. The terms are looked up by the same platform value that the form
 * carries.
 */
import type { ImConfigForm, ImPlatformConfig } from '@/api/system/im'
import type { ImPlatform } from '@/enums'
import { translate } from '@/utils/i18n'

/**
 * The categories are a list while they are edited; the saved settings hold them as one text with
 * commas.
 */
export type ImForm = Omit<ImConfigForm, 'robotCategories'> & { robotCategories: string[] }

/** Secrets are never read back: an empty one keeps what the server has. */
export function toImForm(platform: ImPlatform, saved: Partial<ImPlatformConfig> = {}): ImForm {
  // Login and messages count as on unless they were saved as false, the other switches as off
  // unless saved as true. Blank categories are dropped: 'a,,b' gives a and b, and an empty text
  // gives an empty list.
  return {
    platform,
    enabled: Boolean(saved.enabled),
    corpId: saved.corpId ?? '',
    appKey: saved.appKey ?? '',
    agentId: saved.agentId ?? '',
    appSecret: '',
    homeUrl: saved.homeUrl ?? '',
    loginEnabled: saved.loginEnabled !== false,
    messageEnabled: saved.messageEnabled !== false,
    syncCreate: Boolean(saved.syncCreate),
    robotWebhook: saved.robotWebhook ?? '',
    robotSecret: '',
    clearRobotSecret: false,
    robotCategories: saved.robotCategories?.split(',').filter(Boolean) ?? [],
  }
}

type Credential = 'corpId' | 'appKey' | 'agentId' | 'appSecret'

interface PlatformTerms {
  /** Labels, in the order of the form. */
  credentials: Partial<Record<Credential, string>>
  webhookPrefix: string
  signsRobot: boolean
  userIdHelp: string
}

/**
 * The table is built anew at each call, so the labels are translated then. A credential without a
 * label isn't used by that platform: FEISHU has neither corpId nor agentId.
 */
export const termsOf = (platform: ImPlatform): PlatformTerms =>
  ({
    DINGTALK: {
      credentials: {
        appKey: translate('system.im.dingAppKey'),
        appSecret: translate('system.im.dingAppSecret'),
        agentId: 'AgentId',
      },
      webhookPrefix: 'https://oapi.dingtalk.com/robot/send',
      signsRobot: true,
      userIdHelp: translate('system.im.userIdHelpDingtalk'),
    },
    WECOM: {
      credentials: {
        corpId: translate('system.im.corpId'),
        agentId: 'AgentId',
        appSecret: translate('system.im.appSecret'),
      },
      webhookPrefix: 'https://qyapi.weixin.qq.com/cgi-bin/webhook/send',
      signsRobot: false,
      userIdHelp: translate('system.im.userIdHelpWecom'),
    },
    FEISHU: {
      credentials: { appKey: 'App ID', appSecret: 'App Secret' },
      webhookPrefix: 'https://open.feishu.cn/open-apis/bot/v2/hook/',
      signsRobot: true,
      userIdHelp: translate('system.im.userIdHelpFeishu'),
    },
  })[platform]

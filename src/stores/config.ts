import { defineStore } from 'pinia'
import { getPublicConfig, type SystemConfig } from '@/api/system/auth'
import { SETTINGS_HOLD } from '@/utils/cache'
import { translate } from '@/utils/i18n'

interface ConfigState extends SystemConfig {
  loaded: boolean
  /** By `performance.now()`. */
  answeredAt: number
}

/** On a slow line, the sign-in page's files come so long after the settings that were asked for at its start. */
const FRESH = 10_000

export const useConfigStore = defineStore('config', {
  state: (): ConfigState => ({
    loaded: false,
    answeredAt: -Infinity,
    tenantEnabled: false,
    systemName: translate('print.common.defaultCompany'),
    showDemoAccount: false,
    demoAccounts: [],
    demoPassword: '',
    watermark: false,
    captchaMode: 'OFF',
    passwordMinLength: 8,
    passwordComplexity: 'LETTER_DIGIT',
    attachmentMaxMb: 20,
    demoMode: false,
    agreements: null,
  }),
  actions: {
    /** A public page asks as a visitor, whoever is signed in. */
    async load(force = false, silent = false, asVisitor = false): Promise<void> {
      if (this.loaded && !force) {
        // Every change of pages asks. Nobody waits for what may have changed since.
        if (performance.now() - this.answeredAt > SETTINGS_HOLD) void this.renew()
        return
      }
      const answer = await getPublicConfig({ silent, token: asVisitor ? null : undefined })
      if (!answer) return
      this.$patch(answer)
      this.loaded = true
      this.answeredAt = performance.now()
    },
    async renew(): Promise<void> {
      this.answeredAt = performance.now()
      await this.load(true, true).catch(() => undefined)
    },
    /** For the sign-in page: after a long session the settings may be others. */
    async loadUnlessFresh(): Promise<void> {
      if (performance.now() - this.answeredAt > FRESH) await this.load(true)
    },
  },
})

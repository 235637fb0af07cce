import { defineStore } from 'pinia'
import { getPublicConfig, type SystemConfig } from '@/api/system/auth'
import { translate } from '@/utils/i18n'

interface ConfigState extends SystemConfig {
  loaded: boolean
}

export const useConfigStore = defineStore('config', {
  state: (): ConfigState => ({
    loaded: false,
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
      if (this.loaded && !force) return
      this.$patch(await getPublicConfig({ silent, token: asVisitor ? null : undefined }))
      this.loaded = true
    },
  },
})

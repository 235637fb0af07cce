import { config } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach } from 'vitest'

// The language is chosen when the module loads, so the tests' choice comes before it.
localStorage.setItem('kesto_erp_locale', '"zh-CN"')
const { i18n, loadPageMessages, loadShellMessages } = await import('@/utils/i18n')
await Promise.all([loadShellMessages(), loadPageMessages()])
config.global.plugins = [i18n]

beforeEach(() => setActivePinia(createPinia()))

import { config } from '@vue/test-utils'
import { beforeEach } from 'vitest'
import { createPinia, setActivePinia } from 'pinia'
import { i18n, loadPageMessages, loadShellMessages } from '@/utils/i18n'

localStorage.setItem('kesto_erp_locale', '"zh-CN"')
await loadShellMessages()
await loadPageMessages()
config.global.plugins = [i18n]

beforeEach(() => setActivePinia(createPinia()))

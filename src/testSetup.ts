import { config, disableAutoUnmount, enableAutoUnmount } from '@vue/test-utils'
import { message } from 'antdv-next'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach } from 'vitest'
import './builtIns'

// The environment is that of the test file before.
localStorage.clear()
// Another body, since what watched the last one still does.
document.body.replaceWith(document.createElement('body'))
getSelection()?.removeAllRanges()
disableAutoUnmount()
enableAutoUnmount(afterEach)
// The kit keeps one place for its messages, which must outlast a test that empties the page.
message.config({ getContainer: () => document.documentElement })

// Whichever file loads the sanitiser first, it asks the node for its name, which this document knows only of elements and texts.
const names = new Map([
  [1, (node: Node) => (node as Element).tagName],
  [3, () => '#text'],
])
Object.defineProperty(Node.prototype, 'nodeName', {
  configurable: true,
  get(this: Node) {
    return names.get(this.nodeType)?.(this) ?? '#comment'
  },
})

// What a file leaves under way must not keep the window of the next one.
const { addEventListener } = globalThis
const holders: EventListener[] = []
globalThis.addEventListener = ((type: string, listener: EventListener, options?: AddEventListenerOptions) => {
  if (type === 'beforeunload') holders.push(listener)
  addEventListener(type, listener, options)
}) as typeof addEventListener
afterAll(() => {
  globalThis.addEventListener = addEventListener
  for (const listener of holders) removeEventListener('beforeunload', listener)
})

// The language is chosen when the module loads, so the tests' choice comes before it.
localStorage.setItem('kesto_erp_locale', '"zh-CN"')
const { i18n, loadServerNames } = await import('@/utils/i18n')
await import('@/router/serverNames')
await loadServerNames()
config.global.plugins = [i18n]

beforeEach(() => setActivePinia(createPinia()))

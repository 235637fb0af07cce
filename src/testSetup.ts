import { config, disableAutoUnmount, enableAutoUnmount } from '@vue/test-utils'
import { message } from 'antdv-next'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach } from 'vitest'
import './builtIns'

// The environment is that of the test file before.
localStorage.clear()
sessionStorage.clear()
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

// What a file leaves under way would go on in the next one: in its storage, its page and its window.
const endings: (() => void)[] = []
function endWithFile(page: object, name: string, end: (begun: unknown, args: unknown[]) => void): void {
  const functions = page as Record<string, (...args: unknown[]) => unknown>
  const begin = functions[name]!
  functions[name] = (...args) => {
    const begun = begin.apply(page, args)
    endings.push(() => end(begun, args))
    return begun
  }
  endings.push(() => (functions[name] = begin))
}
for (const name of ['setTimeout', 'setInterval'])
  endWithFile(globalThis, name, (timer) => clearTimeout(timer as number))
for (const page of [globalThis, document])
  endWithFile(page, 'addEventListener', (_, args) =>
    page.removeEventListener(...(args as Parameters<typeof addEventListener>)),
  )
afterAll(() => endings.forEach((end) => end()))

// The language is chosen when the module loads, so the tests' choice comes before it.
localStorage.setItem('kesto_erp_locale', '"zh-CN"')
const { i18n, loadServerNames } = await import('@/utils/i18n')
await import('@/router/serverNames')
await loadServerNames()
config.global.plugins = [i18n]

beforeEach(() => setActivePinia(createPinia()))

import './builtIns'
import { createPinia } from 'pinia'
import { createApp, type Directive } from 'vue'
import { isHandled } from '@/api/client'
import { router } from '@/router'
import { followNewReleases } from '@/router/newRelease'
import { loadFirstScreen, loadPageSupport } from '@/router/pageSupport'
import { installPrefetch } from '@/router/prefetch'
import { useUserStore } from '@/stores/user'
import { installDoubleClick } from '@/utils/doubleClick'
import { installFocusReturn } from '@/utils/focusReturn'
import { installHalfWidth } from '@/utils/halfWidth'
import { i18n } from '@/utils/i18n'
import { installSelectKeyboard } from '@/utils/selectKeyboard'
import App from './App.vue'
import 'virtual:kit-first.css'
import './styles.css'

// The first screen's code comes while the guards still ask the server who is there.
loadFirstScreen(router)

const perm: Directive<HTMLElement, string | string[] | undefined> = {
  mounted: (element, { value }) => {
    if (!useUserStore().hasPerm(value)) element.remove()
  },
}

const app = createApp(App).use(i18n).use(createPinia()).use(router).directive('perm', perm)

app.config.errorHandler = (error, _instance, info) => {
  if (!isHandled(error)) console.error(error, info)
}
addEventListener('unhandledrejection', (event) => {
  if (isHandled(event.reason)) event.preventDefault()
})
followNewReleases(router)
router.onError((error) => {
  if (!isHandled(error)) console.error(error)
})
installSelectKeyboard()
installFocusReturn()
installHalfWidth()
installDoubleClick()
if (import.meta.env.PROD) installPrefetch(router)
// The loading screen stays until there is a page to show in its place; it also tells of a failure and offers a retry.
await router.isReady().then(
  () => app.mount('#app'),
  () => (document.documentElement.dataset.start = 'failed'),
)

// The rest comes while the user types the password.
setTimeout(() => loadPageSupport().catch(() => undefined), 300)

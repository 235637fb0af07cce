import { createPinia } from 'pinia'
import { createApp, type Directive } from 'vue'
import { loadRouteLocation } from 'vue-router'
import { getToken, isHandled, markHandled, showRequestError } from '@/api/client'
import { router } from '@/router'
import { loadPageSupport } from '@/router/pageSupport'
import { useUserStore } from '@/stores/user'
import { installEllipsisTitles } from '@/utils/ellipsisTitles'
import { i18n, loadShellMessages, translate } from '@/utils/i18n'
import { installSelectKeyboard } from '@/utils/selectKeyboard'
import App from './App.vue'
import 'virtual:kit-first.css'
import './styles.css'

// The first screen's code comes while the guards still ask the server who is there.
loadRouteLocation(router.resolve(getToken() ? '/dashboard' : '/login')).catch(() => undefined)

await loadShellMessages()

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
// A page or dialog that can't be fetched is a failed request like any other.
addEventListener('vite:preloadError', ({ payload }) => {
  showRequestError(translate('layout.networkError'))
  markHandled(payload).catch(() => undefined)
})
router.onError((error) => {
  if (!isHandled(error)) console.error(error)
})
installEllipsisTitles()
installSelectKeyboard()
// The loading screen stays until there is a page to show in its place.
await router.isReady().catch(() => undefined)
app.mount('#app')

// The rest comes while the user types the password.
setTimeout(() => loadPageSupport().catch(() => undefined), 300)

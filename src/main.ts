import { createPinia } from 'pinia'
import { createApp, type Directive } from 'vue'
import { isHandled } from '@/api/client'
import { router } from '@/router'
import { useUserStore } from '@/stores/user'
import { installEllipsisTitles } from '@/utils/ellipsisTitles'
import { i18n, loadPageMessages, loadShellMessages } from '@/utils/i18n'
import App from './App.vue'
import './styles.css'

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
installEllipsisTitles()
app.mount('#app')

// The other modules' texts come while the user types the password.
void router.isReady().then(() => setTimeout(() => loadPageMessages().catch(() => undefined), 300))

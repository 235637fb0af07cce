import { onMounted, watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { useAppStore } from '@/stores/app'
import { PHONE_WIDTH } from '@/utils/constants'

/** Tells the Android app the colours of its status and navigation bars, so that they continue the page. */
export function useSystemBars(port: Readonly<Ref<MessagePort | null>>): void {
  const app = useAppStore()
  const route = useRoute()

  function sendColours() {
    if (!port.value) return
    const isPhone = matchMedia(PHONE_WIDTH).matches
    const login = route.name === 'Login' && document.querySelector('.login-page')
    const page = login ? colour('--login-bg', login) : colour('--ant-color-bg-layout')
    const isLayout = route.matched[0]?.name === 'Layout'
    const isFieldWork = Boolean(route.meta.fieldWork) && !(route.name === 'MobileHome' && isPhone)

    let status = page
    if (isFieldWork) status = colour('--ant-color-primary')
    else if (isLayout) status = colour('--ant-color-bg-container')
    const navigation = isLayout && isPhone && !isFieldWork ? status : page
    port.value.postMessage(`${status},${navigation}`)
  }

  onMounted(sendColours)
  watch([() => app.dark, port, () => route.fullPath], sendColours, { flush: 'post' })
}

/** The build shortens `#ffffff` to `#fff`, which Android doesn't read as a colour. */
function colour(variable: string, element: Element = document.documentElement): string {
  const value = getComputedStyle(element).getPropertyValue(variable).trim()
  return value.replace(/^#(\w)(\w)(\w)$/, '#$1$1$2$2$3$3')
}

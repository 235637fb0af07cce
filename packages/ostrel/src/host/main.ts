// The kit on its own with everything switched on, for developing it against the demo server.
// Its address takes: user (a demo account), locale, theme=dark, geovis (a map token) and mapPlugin.
import { createApp } from 'vue'
import HostPage from './HostPage.vue'
import { connectAs } from './session'

const settings = new URLSearchParams(location.search)
const locale = settings.get('locale') ?? 'zh-CN'
const root = document.documentElement
root.lang = locale
root.dataset.theme = root.style.colorScheme = settings.get('theme') ?? 'light'

connectAs(settings.get('user') ?? 'admin').then(
  (client) => {
    const geovisToken = settings.get('geovis') ?? ''
    createApp(HostPage, { client, locale, geovisToken, withMapPlugin: settings.has('mapPlugin') }).mount(
      '#host',
    )
  },
  (failure: unknown) => (document.body.textContent = String(failure)),
)

/*
 * Runs the landing page: wires the navigation, tabs, toast and scroll effects once at load, then
 * fetches the release. Download details come from up to three sources, each overriding the one
 * before: the page's own markup, SITE_CONFIG, then the release data.
 */
import { loadRelease, packageUrl } from './release.js'

/** Addresses of this installation; an empty one keeps what the page itself says. */
const SITE_CONFIG = {
  androidApk: '',
  webUrl: '',
  androidVersion: '',
}

const byId = (id) => document.getElementById(id)

function followScroll() {
  const mark = () => byId('navbar').classList.toggle('scrolled', scrollY > 12)
  mark()
  addEventListener('scroll', mark, { passive: true })
}

function connectMenu() {
  const toggle = byId('navToggle')
  const links = byId('navLinks')
  const show = (open) => {
    links.classList.toggle('open', open)
    toggle.setAttribute('aria-expanded', String(open))
  }
  toggle.addEventListener('click', () => show(!links.classList.contains('open')))
  links.addEventListener('click', (event) => {
    if (event.target.closest('a')) show(false)
  })
}

function connectTabs() {
  const tabs = [...byId('showcaseTabs').querySelectorAll('[data-tab]')]
  const panels = [...byId('showcasePanels').children]
  const choose = (chosen) => {
    for (const tab of tabs) {
      const active = tab === chosen
      tab.classList.toggle('active', active)
      tab.setAttribute('aria-selected', String(active))
      tab.tabIndex = active ? 0 : -1
    }
    // data-tab holds a panel's position among its siblings, so reordering the panels means
    // renumbering the tabs.
    panels.forEach((panel, index) => panel.classList.toggle('active', index === Number(chosen.dataset.tab)))
  }
  for (const tab of tabs) tab.addEventListener('click', () => choose(tab))
  byId('showcaseTabs').addEventListener('keydown', (event) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (!step) return
    // Adding the length keeps the index from going negative: of 3 tabs, left from the first gives
    // (0 - 1 + 3) % 3 = 2, the last.
    const next = tabs[(tabs.indexOf(document.activeElement) + step + tabs.length) % tabs.length]
    next.focus()
    choose(next)
  })
}

function applySettings() {
  const { androidApk, webUrl, androidVersion } = SITE_CONFIG
  if (androidVersion) byId('androidVersion').textContent = `版本 ${androidVersion} · Android 7.0 及以上`
  if (androidApk) byId('androidDownload').href = androidApk
  if (webUrl) byId('webAccess').href = webUrl
}

async function showRelease() {
  const release = await loadRelease('/downloads/release.json')
  const url = release && packageUrl(release.downloadUrl)
  if (!url) return
  byId('androidDownload').href = url
  const { versionName, bytes } = release
  // The link is already set; the label changes only when both parts are known, with 52400000 bytes
  // shown as 52.4 MB.
  if (typeof versionName !== 'string' || !Number.isFinite(bytes)) return
  byId('androidVersion').textContent = `版本 v${versionName} · 约 ${(bytes / 1e6).toFixed(1)} MB`
}

let toast
let hideToast

function showToast(text) {
  if (!toast) {
    toast = document.createElement('div')
    toast.className = 'toast'
    toast.setAttribute('role', 'status')
    document.body.append(toast)
    // Reading the width makes the browser lay out the new element without 'shown', so a CSS
    // transition has a state to start from.
    void toast.offsetWidth
  }
  toast.textContent = text
  toast.classList.add('shown')
  // Without this, an earlier toast's timer would hide the new text too soon.
  clearTimeout(hideToast)
  hideToast = setTimeout(() => toast.classList.remove('shown'), 2600)
}

function explainMissingLinks() {
  const script = new URL(import.meta.url).pathname
  for (const [id, name] of [
    ['androidDownload', '安卓下载'],
    ['webAccess', '网页版访问'],
  ]) {
    byId(id).addEventListener('click', (event) => {
      // Reads the attribute at click time, so a link filled in later by the release works; the
      // href property would give the full address, not '#'.
      if (event.currentTarget.getAttribute('href') !== '#') return
      event.preventDefault()
      showToast(`${name}链接尚未配置，请在 ${script} 的 SITE_CONFIG 中填写`)
    })
  }
}

function revealOnScroll() {
  // Leaves before 'reveal' is added, so without the observer the elements keep the classes they
  // came with.
  if (!('IntersectionObserver' in window)) return
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue
        target.classList.add('revealed')
        observer.unobserve(target)
      }
    },
    { threshold: 0.12 },
  )
  for (const element of document.querySelectorAll('.feature, .download-card, .section-head')) {
    element.classList.add('reveal')
    observer.observe(element)
  }
}

followScroll()
connectMenu()
connectTabs()
applySettings()
explainMissingLinks()
revealOnScroll()
void showRelease()

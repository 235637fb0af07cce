// These functions run inside the page, so each stands alone.
import type { AxeResults } from 'axe-core'
import type { App } from 'vue'

/**
 * Vue leaves the app on the element where it is mounted, which is how these functions reach its
 * router and stores from outside.
 */
type Root = Element & { __vue_app__?: App }

/**
 * Gives the path as the route declares it, so a parameter is still written like `:id`, which
 * `addressOf` looks for. It throws where no client runs yet, and the caller takes that for no
 * address.
 */
export function addressOfRoute(name: string): string | undefined {
  const router = document.querySelector<Root>('#app')!.__vue_app__!.config.globalProperties.$router
  return router.getRoutes().find((route) => route.name === name)?.path
}

/** Goes there as a click on a link would; false when the page that is open asks a question first. */
export async function follow(address: string): Promise<boolean> {
  const router = document.querySelector<Root>('#app')!.__vue_app__!.config.globalProperties.$router
  let timer = 0
  const asked = new Promise<boolean>((resolve) => {
    timer = window.setInterval(() => document.querySelector('.ant-modal-confirm') && resolve(false), 100)
  })
  // The push stays pending while a question waits for its answer, so the dialog is looked for
  // every 100 ms and whichever comes first decides. A push that the router turns down resolves as
  // well: true means that the navigation ended, not that it got there.
  const arrived = router.push(address).then(() => true)
  return Promise.race([arrived, asked]).finally(() => clearInterval(timer))
}

/** Takes over the rights that the user has by now, as whoever signs in next does, and is nowhere then. */
export async function renewRights(): Promise<void> {
  const { $router, $pinia } = document.querySelector<Root>('#app')!.__vue_app__!.config.globalProperties
  for (const { name } of $router.getRoutes()) if (String(name).startsWith('Menu')) $router.removeRoute(name!)
  // `_s` is Pinia's internal map of stores by their id, which its types don't show, hence the
  // cast.
  const stores = ($pinia as unknown as { _s: Map<string, { forget: () => void }> })._s
  stores.get('user')!.forget()
  // Comes last, so that the navigation already runs without the menu routes and after the user
  // store's `forget`.
  await $router.push('/nowhere')
}

/** Has every select of this part ask for what it offers. */
export async function openSelects(part: Element): Promise<void> {
  for (const select of part.querySelectorAll<HTMLElement>('input[role=combobox]:enabled')) {
    if (!select.checkVisibility()) continue
    select.focus()
    // Calling `click` sends no mousedown, so one is dispatched for selects that open on it.
    select.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
    select.click()
    await new Promise(requestAnimationFrame)
  }
}

/** The name of the route whose page is mounted, once there is one. */
export function drawnRoute(): string | false {
  const router = document.querySelector<Root>('#app')?.__vue_app__?.config.globalProperties.$router
  const route = router?.currentRoute.value
  // The last match is the innermost route, and its instance is there only once the component is
  // mounted. Until then the result is false, which keeps `waitForFunction` polling; a route
  // without a name gives the text "undefined" and still ends the wait.
  return Boolean(route?.matched.at(-1)?.instances.default) && String(route?.name)
}

/** Waits until nothing is drawn or moves any more, or for a second where that never ends. True while it shows loading. */
export async function rest(): Promise<boolean> {
  const began = performance.now()
  let changed = began
  let stillFrames = 0
  const stir = () => {
    changed = performance.now()
    stillFrames = 0
  }
  const observer = new MutationObserver(stir)
  observer.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true })
  // Both limits must be met: on a fast screen three frames may pass within 25 ms, and on a busy
  // one 50 ms may pass within a single frame. The last condition ends the wait after a second
  // whatever still moves.
  while ((stillFrames < 3 || performance.now() - changed < 50) && performance.now() - began < 1000) {
    await new Promise(requestAnimationFrame)
    stillFrames += 1
    // Endless animations, such as a spinner's, have an infinite end time and don't count, nor do
    // those of a second or more; otherwise they would use up the whole second.
    const moves = (animation: Animation) =>
      animation.playState === 'running' && Number(animation.effect?.getComputedTiming().endTime) < 1000
    if (document.getAnimations().some(moves)) stir()
  }
  observer.disconnect()
  return [...document.querySelectorAll('.ant-spin-spinning, .ant-skeleton-active, [aria-busy=true]')].some(
    (element) => element.checkVisibility(),
  )
}

/** What is wrong with the screen as it stands. */
export function screenFaults({
  textModules,
  isPhone,
}: {
  textModules: string[]
  isPhone: boolean
}): string[] {
  const faults: string[] = []
  const shown = (selector: string) =>
    [...document.querySelectorAll<HTMLElement>(selector)].filter((element) => element.checkVisibility())
  const named = (element: Element) => `<${[element.localName, ...element.classList].slice(0, 3).join('.')}>`

  // With a module `order`, this finds `order.title.name` but not `/order.title` or
  // `my-order.title`, since the lookbehind refuses a path or a longer word. `matchAll` needs the
  // `g`.
  const key = new RegExp(`(?<![\\w@/.-])(?:${textModules.join('|')})(?:\\.\\w+)+`, 'g')
  // A name such as `order.pdf` has the form of a key, too.
  const fileOrHost = /\.(?:com|cn|net|org|pdf|xlsx?|docx?|csv|png|jpg|zip|txt)$/
  function read(text: string, place: string) {
    for (const [found] of text.matchAll(key))
      if (!fileOrHost.test(found)) faults.push(`missing text ${found} ${place}`)
    const accident = /\bundefined\b|\bnull\b|\bNaN\b|\[object \w+\]|Invalid Date/.exec(text)
    if (accident) faults.push(`"${accident[0]}" ${place}: ${text.trim().slice(0, 80)}`)
  }
  read(document.title, 'in the window’s title')
  for (const element of shown('body *:not(code, code *, pre, pre *)')) {
    const place = `in ${named(element)}`
    // Reads only the text directly in the element; with `innerText` each find would be repeated
    // for every element around it.
    for (const node of element.childNodes) if (node instanceof Text) read(node.data, place)
    if (element instanceof HTMLInputElement) read(element.value, place)
    for (const name of ['title', 'aria-label', 'placeholder', 'alt']) {
      const value = element.getAttribute(name)
      if (value) read(value, `in the ${name} of ${named(element)}`)
    }
    // An unregistered tag with a hyphen is a plain `HTMLElement` that isn't `:defined`, while one
    // without a hyphen is an `HTMLUnknownElement`, so it takes both checks.
    const isCustom = element instanceof HTMLElement && !element.matches(':defined')
    if (isCustom || element instanceof HTMLUnknownElement) faults.push(`unknown component ${named(element)}`)
  }

  const { $router } = document.querySelector<Root>('#app')!.__vue_app__!.config.globalProperties
  for (const link of shown('a[href^="/"]:not([download], [target])') as HTMLAnchorElement[])
    if ($router.resolve(link.pathname).name === 'NotFound')
      faults.push(`"${link.innerText}" leads to a page that this user doesn't have: ${link.pathname}`)

  if (shown('.ant-result-404').length) faults.push('the not-found page shows')
  if (shown('.load-failed').length) faults.push('something says that it failed to load')
  // A message outlasts its step, and is counted against that one only.
  for (const message of shown(':is(.ant-message-error, .ant-message-notice-error):not([data-walked])')) {
    faults.push(`error message: ${message.innerText}`)
    message.dataset.walked = ''
  }
  const content = shown('main').at(-1) ?? document.body
  if (!content.innerText.trim() && !content.querySelector('canvas, img, iframe'))
    faults.push('the page is empty')

  const frames = 'html, main, main > .pane, .field-work, .sub-page-body, .ant-drawer-body, .ant-modal-wrap'
  for (const frame of isPhone ? shown(frames) : []) {
    const excess = frame.scrollWidth - frame.clientWidth
    if (excess <= 1) continue
    const edge = frame.getBoundingClientRect().right
    // Looks for what sticks out as far as the frame overflows: with the frame's edge at 390 and an
    // excess of 30, an element that ends between 400 and 440. The first in document order is the
    // outermost; if none fits, the frame itself is named.
    const widest = [...frame.querySelectorAll('*')].find(
      (element) => Math.abs(element.getBoundingClientRect().right - edge - excess) < 20,
    )
    faults.push(`${excess} px wider than the phone: ${named(widest ?? frame)} in ${named(frame)}`)
  }
  // Scripts scroll to what is cut off, but neither the wheel nor a finger does.
  for (const frame of shown('main, .sub-page-body, .ant-drawer-body, .ant-modal-body')) {
    // Climbs from the frame until something settles the matter: an overflowing ancestor that
    // scrolls is fine, one that clips is a fault. Visible overflow spills into the parent, so the
    // climb goes on.
    for (let around: Element | null = frame; around; around = around.parentElement) {
      const { overflowY, position } = getComputedStyle(around)
      const excess = around.scrollHeight - around.clientHeight
      const isFixed = position === 'fixed'
      if (excess > 1 && /auto|scroll/.test(overflowY)) break
      if (excess > 1 && (isFixed || overflowY !== 'visible')) {
        faults.push(`${excess} px can't be scrolled to: ${named(frame)} in ${named(around)}`)
        break
      }
      // What is fixed doesn't move when its ancestors scroll, so they could not help.
      if (isFixed) break
    }
  }
  for (const field of isPhone ? shown('.form-grid > .ant-form-item') : []) {
    const row = field.parentElement!.clientWidth
    if (field.offsetWidth < row - 1)
      faults.push(
        `a field takes ${field.offsetWidth} of its row's ${row} px: ${field.innerText.split('\n')[0]}`,
      )
  }
  for (const region of shown('[aria-live]:has(table, input, button)'))
    faults.push(`all of this is read aloud whenever it changes: ${named(region)}`)
  return faults
}

/** The rules of WCAG 2.1 AA that are broken in this part of the page, each with its first places. */
export async function accessibilityFaults(part: Element): Promise<string[]> {
  // The axe script must have been put into the page before this is called.
  const { axe } = window as unknown as {
    axe: { run: (part: Element, options: object) => Promise<AxeResults> }
  }
  const { violations } = await axe.run(part, {
    runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'],
    rules: { 'label-content-name-mismatch': { enabled: true } },
    resultTypes: ['violations'],
    selectors: false,
    iframes: false,
    preload: false,
  })
  return violations.map(({ id, help, nodes }) => {
    const places = nodes.slice(0, 3).map(({ html, any, all, none }) => {
      // One failed check of `none` or `all` breaks the rule by itself, while those of `any` do so
      // only together, so the former give the reason first.
      const reason = [...none, ...all, ...any][0]?.message ?? ''
      return `\n      ${html.replace(/ data-v-\w+=""|<!--.*?-->|\n/g, '').slice(0, 220)}\n        ${reason}`
    })
    return `axe ${id}, ${nodes.length}×: ${help}${places.join('')}`
  })
}

export interface Opener {
  step: 'create' | 'detail' | 'edit'
  /** The same for buttons that open the same thing from several tabs. */
  identity: string
}

/** The buttons that open a form or a detail and save nothing. The one of `press` is pressed. */
export function openers(part: Element, press?: Opener['step']): Opener[] {
  // A row's hidden buttons stand in its menu, which presses them.
  const all = (within: Element | undefined, selector: string) =>
    [...(within?.querySelectorAll<HTMLElement>(selector) ?? [])].filter(
      (element) =>
        (element.checkVisibility() || element.matches('.row-actions > [data-spare]')) &&
        !element.matches(':disabled, .text-button-danger, .ant-btn-dangerous'),
    )
  // Ant Design sets a space between the two characters of a short Chinese label. Only spaces after
  // a non-ASCII character go, so "新 增" becomes "新增" and "New order" stays.
  const label = (element: HTMLElement) =>
    (element.innerText.trim() || element.ariaLabel || '').replace(/(?<=\P{ASCII}) /gu, '')
  const rowSelector = '.ant-table-row, .record-list > li'

  // Buttons in rows belong to a record, and those in a form may send it, so neither can count as
  // the one that creates.
  const create = all(part, 'button').find(
    (button) =>
      !button.closest(`${rowSelector}, form`) &&
      (/^(?:新增|新建|创建|(?:New|Create)\b)/.test(label(button)) ||
        button.matches('.ant-btn-primary:has(.anticon-plus)')),
  )
  const rows = all(part, rowSelector).slice(0, 10)
  const inRows = (selector: string) => rows.flatMap((row) => all(row, selector))
  const saying = (words: RegExp) => inRows('button').find((button) => words.test(label(button)))
  // Without a button that says so, a text button in an ordinary cell is taken, such as a linked
  // name. Those among the actions or in the last column are left out, since they may do something
  // else.
  const detail =
    saying(/^(?:详情|查看|明细|查看详情|View|Details?|View details)$/i) ??
    inRows('.text-button').find((name) => !name.closest('.row-actions, .record-actions, td:last-child'))
  const edit = saying(/^(?:编辑|修改|Edit|Modify)$/)

  const buttons = { create, detail, edit }
  if (press) buttons[press]?.click()
  // The titles of the first table tell what its rows are: two tabs with the same columns give the
  // same identity for `detail` and `edit`, while `create` goes by its label.
  const heading = all(part, '.ant-table')[0]?.querySelector('thead')?.textContent ?? ''
  return (['create', 'detail', 'edit'] as const)
    .filter((step) => buttons[step])
    .map((step) => ({ step, identity: `${step} ${step === 'create' ? label(create!) : heading}` }))
}

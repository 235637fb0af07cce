/*
 * Keeps the shown page, a stack of earlier visits and a counter of moves. Each change of page goes
 * through `move`, which raises the counter and so ends the `stillHere` checks taken before.
 * `arrive` adds what needs the rendered page: focus and scroll position, taken from the visit when
 * the user comes back.
 */
import { nextTick, onScopeDispose, ref, shallowRef, type Ref } from 'vue'

export const CONTACT_PAGES = {
  home: { title: '我的好友', feature: 'contactDirectory' },
  groups: { title: '我的群组', feature: 'groupDirectory' },
  requests: { title: '新的朋友', feature: 'friendRequests' },
  starred: { title: '标星好友', feature: 'starredContacts' },
  blocked: { title: '黑名单', feature: 'blacklist' },
  add: { title: '添加朋友', feature: 'addFriend' },
  scan: { title: '扫一扫', feature: 'scanQr' },
  profile: { title: '个人资料', feature: 'userProfile' },
  settings: { title: '好友设置', feature: 'contactSettings' },
  edit: { title: '备注与描述', feature: 'edit' },
  create: { title: '发起群聊', feature: 'createGroup' },
  group: { title: '群聊资料', feature: 'scanQr' },
}
export type ContactPage = keyof typeof CONTACT_PAGES

export const ROWS_AT_ONCE = 80

/** A page as the user left it. */
interface Visit {
  page: ContactPage
  shown?: number
  scrollTop?: number
  /** The `data-id` of the row or button that led away. */
  openerId?: string
}

/** Which page the directory shows, and the way back. */
export function useContactPages(root: Readonly<Ref<HTMLElement | null>>, onLeave: () => void) {
  const page = ref<ContactPage>('home')
  const history = shallowRef<Visit[]>([])
  /** On a narrow screen the page stands in place of the menu. */
  const inContent = ref(false)
  const shown = ref(ROWS_AT_ONCE)
  /** Counts the moves from page to page. */
  const moves = ref(0)

  // Disposal counts as a move, so work still waiting finds its check failed.
  onScopeDispose(() => moves.value++)

  return { page, history, inContent, shown, moves, show, push, back, toMenu, stillHere }

  // Without `earlier` the way back is dropped, and `back` then leads to the menu.
  function show(next: ContactPage, earlier: Visit[] = []) {
    void arrive({ page: next }, earlier, true)
  }

  function push(next: ContactPage) {
    // Focus and scroll position are read before the move, while the old page is still in the
    // document.
    const openerId = (document.activeElement as HTMLElement | null)?.dataset.id
    const scrollTop = find('.osl-contacts-body')?.scrollTop
    show(next, [...history.value, { page: page.value, shown: shown.value, scrollTop, openerId }])
  }

  function back() {
    const last = history.value.at(-1)
    // With no history left this shows the home page behind the menu, because `content` is then
    // false.
    void arrive(last ?? { page: 'home' }, history.value.slice(0, -1), !!last)
  }

  function toMenu() {
    // Unlike the other moves it leaves focus and scroll position alone.
    move({ page: 'home' }, [], false)
  }

  function move(visit: Visit, earlier: Visit[], content: boolean) {
    // Raised before `onLeave` and the page change, so old checks already fail when those run.
    moves.value++
    onLeave()
    page.value = visit.page
    history.value = earlier
    inContent.value = content
    // Restores the row count before rendering; with fewer rows the list could be too short for the
    // saved scroll position.
    shown.value = visit.shown ?? ROWS_AT_ONCE
  }

  async function arrive(visit: Visit, earlier: Visit[], content: boolean) {
    move(visit, earlier, content)
    // The new page's elements exist only after Vue has rendered.
    await nextTick()
    const opener = visit.openerId && find(`[data-id="${CSS.escape(visit.openerId)}"]`)
    // If the opener is gone, for example because its row was removed, focus falls back to the
    // title or the first menu button.
    const target = opener || find(content ? '.osl-contacts-title' : '.osl-contacts-menu button')
    target?.focus({ preventScroll: true })
    const body = find('.osl-contacts-body')
    if (body) body.scrollTop = visit.scrollTop ?? 0
  }

  /** The test holds until the user moves on. */
  function stillHere(): () => boolean {
    const own = moves.value
    // A check taken at move 4 fails from move 5 on, even if the user returns to the same page.
    return () => own === moves.value
  }

  function find(selector: string) {
    return root.value?.querySelector<HTMLElement>(selector)
  }
}

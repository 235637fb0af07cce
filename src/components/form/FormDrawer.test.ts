/*
 * Checks how forms in drawers and on sub-pages open, load, save and close, and when they ask
 * before input is lost. Several cases take the drawer object out of a small component's setup,
 * call it directly and read the result from the document, where the panels are drawn outside their
 * owner. The question is a mocked modal.confirm that answers at once, through onCancel to stay or
 * onOk to leave.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, nextTick, reactive, ref } from 'vue'
import { getDictData } from '@/api/system/dict'
import SubPage from '@/components/common/SubPage.vue'
import { deferred, testRouter } from '@/composables/testing'
import { useChanges } from '@/composables/useDirtyGuard'
import { canLeaveAllForms } from '@/stores/unsavedForms'
import { useFormDrawer, type FormDrawer as Drawer } from '@/composables/useFormDrawer'
import { useRouteDetail } from '@/composables/useRouteDetail'
import { message, modal } from '@/ui'
import DictSelect from './DictSelect.vue'
import FormDrawer from './FormDrawer.vue'

vi.mock('@/api/system/dict', () => ({ getDictData: vi.fn() }))

const methodOf = (form: { method?: string }) => ({
  type: 'fin_settle_method',
  value: form.method,
  'onUpdate:value': (method: never) => (form.method = method),
})

beforeEach(() => {
  // Sub-pages are drawn into this host, so it must exist before a mount; setting it anew also
  // drops what the last case left in the body.
  document.body.innerHTML = '<div id="subpage-host"></div>'
})

/**
 * The kit puts a space between the two characters of a short Chinese label, so blanks are taken
 * out before comparing.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((found) => found.textContent?.replace(/\s/g, '') === text)!

function mountDrawer(page: boolean, fetch?: () => Promise<object>) {
  let drawer!: Drawer<{ id?: number; name: string }>
  const update = vi.fn(async () => undefined)
  mount(
    defineComponent(() => {
      drawer = useFormDrawer({ emptyForm: () => ({ name: '' }), fetch, update })
      return () =>
        h(FormDrawer, { drawer, page, editTitle: '编辑供应商' }, () =>
          h('input', { value: drawer.form.value.name }),
        )
    }),
    { global: { plugins: [testRouter()] } },
  )
  return { drawer, update }
}

test.each([false, true])('a changed form asks once before it closes (as a page: %s)', async (page) => {
  const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings?.onCancel?.())
  const { drawer } = mountDrawer(page)
  await drawer.openEdit({ id: 1 })
  await vi.waitFor(() => expect(document.body.textContent).toContain('编辑供应商'))
  drawer.form.value.name = '新名'
  await nextTick()
  button('取消').click()
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce())
  expect(drawer.open.value).toBe(true)
  // A refused input is a second reason to ask besides the changed name; the user must still get a
  // single question.
  drawer.inputs.refuse(document.querySelector('input')!)
  // Clearing the count makes the last expectation count the second attempt alone.
  confirm.mockClear().mockImplementation((settings) => settings?.onOk?.())
  document.querySelector<HTMLElement>(page ? '.back-btn' : '.ant-drawer-close')!.click()
  await vi.waitFor(() => expect(drawer.open.value).toBe(false))
  expect(confirm).toHaveBeenCalledOnce()
})

test.each([false, true])(
  'fields that cannot be drawn are not saved (something typed: %s)',
  async (isTyped) => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined)
    const told = vi.spyOn(message, 'error').mockReturnValue(undefined as never)
    let drawer!: Drawer<{ id?: number; names: string[] | null }>
    mount(
      defineComponent(() => {
        drawer = useFormDrawer({ emptyForm: () => ({ names: [] as string[] | null }), update: vi.fn() })
        // With names null this throws while drawing, which is the failure under test.
        return () =>
          h(FormDrawer, { drawer }, () => drawer.form.value.names!.map((name) => h('input', { name })))
      }),
      { global: { plugins: [testRouter()] } },
    )
    await drawer.openEdit({ id: 1, names: isTyped ? ['甲'] : null })
    await flushPromises()
    if (isTyped) drawer.form.value.names = null
    await flushPromises()
    // The error is told in both runs. A record with null from the start leaves the drawer closed;
    // one that could be drawn with ['甲'] and breaks afterwards leaves it open.
    expect([told.mock.calls.length > 0, drawer.open.value]).toEqual([true, isTyped])
  },
)

test('a new form has no usual value that is switched off, a stored one keeps it', async () => {
  vi.mocked(getDictData).mockResolvedValue([{ value: 'TRANSFER', label: '银行转账', status: 0 }])
  let drawer!: Drawer<{ id?: number; method?: string }>
  mount(
    defineComponent(() => {
      const emptyForm = (): { id?: number; method?: string } => ({ method: 'TRANSFER' })
      drawer = useFormDrawer({ emptyForm, update: async () => undefined })
      return () => h(FormDrawer, { drawer }, () => h(DictSelect, { ...methodOf(drawer.form.value) }))
    }),
    { global: { plugins: [testRouter()] } },
  )
  await drawer.openCreate()
  // Status 0 means switched off here, so the preset TRANSFER is taken out of the new form, and
  // that must not count as a change by the user.
  await vi.waitFor(() => expect(drawer.form.value.method).toBeUndefined())
  expect(drawer.dirty.value).toBe(false)
  await drawer.openEdit({ id: 1, method: 'TRANSFER' } as never)
  await flushPromises()
  // The same value stays when it comes from a stored record, although its option is still switched
  // off.
  expect(drawer.form.value.method).toBe('TRANSFER')
})

test('nothing can be typed or saved while the record loads', async () => {
  const { promise, resolve } = deferred<object>()
  const { drawer, update } = mountDrawer(true, () => promise)
  // Not awaited yet: the record is held back until resolve, which leaves time to look at the
  // loading state.
  const opening = drawer.openEdit({ id: 1 })
  await vi.waitFor(() => expect(button('保存').disabled).toBe(true))
  // inert on an ancestor shuts out focus and clicks for the whole subtree, so the input itself
  // need not be disabled.
  const fieldsAreInert = () => document.querySelector('input')!.closest('[inert]') !== null
  expect(fieldsAreInert()).toBe(true)
  resolve({ id: 1, name: '甲' })
  await opening
  await nextTick()
  expect(fieldsAreInert()).toBe(false)
  button('保存').click()
  // The id goes in as the first argument and is left out of the saved values.
  await vi.waitFor(() => expect(update).toHaveBeenCalledWith(1, { name: '甲' }))
})

test('the sub-page opened last lies on top and closes only through its owner', async () => {
  const open = { a: ref(true), b: ref(false) }
  const asked = vi.fn()
  const page = (name: 'a' | 'b') =>
    h(SubPage, { open: open[name].value, title: name, onClose: asked }, () => `页${name}`)
  mount(
    defineComponent(() => () => [page('a'), page('b')]),
    { global: { plugins: [testRouter()] } },
  )
  const order = () =>
    [...document.querySelectorAll<HTMLElement>('.sub-page')]
      .sort((one, other) => Number(one.style.zIndex) - Number(other.style.zIndex))
      .map((found) => found.getAttribute('aria-label'))
  open.b.value = true
  await nextTick()
  expect(order()).toEqual(['a', 'b'])
  // Closing and reopening a puts it above b, although it comes first in the markup.
  open.a.value = false
  await nextTick()
  open.a.value = true
  await nextTick()
  expect(order()).toEqual(['b', 'a'])
  document.querySelector<HTMLElement>('.back-btn')!.click()
  await nextTick()
  expect(asked).toHaveBeenCalledOnce()
  // asked leaves open untouched, so both pages stay: the button just reports the wish to close.
  expect(order()).toHaveLength(2)
})

test('a sub-page waits with its kept-alive page and leaves the next one free', async () => {
  document.body.innerHTML = '<main></main><div id="subpage-host"></div>'
  const main = document.querySelector('main')!
  const isShown = ref(true)
  const page = defineComponent(() => () => h(SubPage, { open: true }, () => '单据'))
  mount(
    defineComponent(() => () => h(KeepAlive, () => (isShown.value ? h(page) : null))),
    { global: { plugins: [testRouter()] } },
  )
  const covers = () => [main.inert, document.querySelectorAll('#subpage-host > .sub-page').length]
  await vi.waitFor(() => expect(covers()).toEqual([true, 1]))
  // KeepAlive sets the page aside without unmounting it, so its sub-page has to leave the host and
  // free main on being deactivated.
  isShown.value = false
  await vi.waitFor(() => expect(covers()).toEqual([false, 0]))
  isShown.value = true
  await vi.waitFor(() => expect(covers()).toEqual([true, 1]))
})

test.each(['/order', '/elsewhere', 'its button'])(
  'unsaved input on a sub-page is left for %s after asking',
  async (to) => {
    const confirm = vi
      .spyOn(modal, 'confirm')
      .mockClear()
      .mockImplementation((settings) => settings.onCancel?.())
    const router = testRouter()
    // A step within one path, such as from /order?id=1 to /order, passes this guard; the question
    // in that case has to come from the sub-page's side.
    router.beforeResolve((next, from) => next.path === from.path || canLeaveAllForms())
    await router.push('/order?id=1')
    const form = reactive({ remark: '' })
    mount(
      defineComponent(() => {
        // Ties the open sub-page to id in the address; closing by the button turns /order?id=1
        // into /order.
        const { detailOpen } = useRouteDetail('id')
        const { dirty } = useChanges(() => form)
        return () =>
          h(SubPage, {
            open: detailOpen.value,
            dirty: dirty.value,
            onClose: () => (detailOpen.value = false),
          })
      }),
      { global: { plugins: [router] } },
    )
    form.remark = '加急'
    async function leave() {
      await flushPromises()
      if (to === 'its button') document.querySelector<HTMLElement>('.back-btn')!.click()
      else await router.push(to)
      await flushPromises()
      return router.currentRoute.value.fullPath
    }
    expect(await leave()).toBe('/order?id=1')
    confirm.mockImplementation((settings) => settings.onOk?.())
    expect(await leave()).toBe(to === 'its button' ? '/order' : to)
    // Two attempts, two questions: no way of leaving may ask twice for one attempt.
    expect(confirm).toHaveBeenCalledTimes(2)
  },
)

/*
 * Plays a page on which a record is edited while somebody else may change it too, and checks what
 * a save keeps, asks and sends. In most tests `stored` stands for the server: a test changes it
 * behind the page's back, `send` writes to it, and the loader in `edit` hands out copies of it. A
 * save reads the record again first; when that brings something new into the fields, the press
 * ends with a warning and the next one sends. Other tests bring their own record, for lists of
 * lines and for input that can't be read.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, shallowRef } from 'vue'
import NumberInput from '@/components/form/NumberInput.vue'
import { message, modal } from '@/ui'
import { copyOf } from '@/utils/sameContent'
import { deferred, mountComposable } from './testing'
import { useDraft } from './useDraft'
import { useLoader } from './useLoader'

interface Role {
  id: number
  name: string
  enabled: boolean
  menuIds: number[]
  secretSet: boolean
}

let stored: Role
/**
 * While this is undefined the loader answers at once; a pending promise here holds up its readings
 * until the test resolves it.
 */
let reading: Promise<void> | undefined
/**
 * Replaces `stored` instead of changing it, and leaves out `secret`, which the record doesn't
 * hold.
 */
const send = vi.fn(async (draft: ReturnType<typeof toDraft>) => {
  const { name, enabled, menuIds } = draft
  stored = { ...stored, name, enabled, menuIds }
})
const sendRate = vi.fn(async () => undefined)
/**
 * `secret` is empty after each reading, so a secret that was sent leaves the field once the record
 * is read again.
 */
const toDraft = ({ name, enabled, menuIds }: Role) => ({ name, enabled, menuIds, secret: '' })

beforeEach(() => {
  reading = undefined
  send.mockClear()
  stored = { id: 1, name: '仓管', enabled: true, menuIds: [1, 2], secretSet: false }
  vi.spyOn(message, 'success').mockReturnValue(undefined as never)
})

/**
 * The draft is mounted only after the first reading has arrived, because `toDraft` can't take a
 * missing record here. Both composables share the loader, so a save can have the record read
 * again.
 */
async function edit() {
  const { result: loader } = mountComposable(() =>
    useLoader(() => Promise.resolve(reading).then(() => ({ ...stored }))),
  )
  await flushPromises()
  return mountComposable(() => useDraft(() => loader.data.value!, { toDraft, send, reload: loader.reload }))
    .result
}

test('a save keeps what only somebody else has changed, once the user has seen it', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { draft, save, dirty } = await edit()
  draft.value.menuIds = [1, 2, 3]
  stored = { ...stored, enabled: false, menuIds: [2] }
  await save()
  // The first press sends nothing and shows the merged state. Stored went from [1, 2] to [2] and
  // the draft from [1, 2] to [1, 2, 3]: 1 is gone, 3 is added, which gives [2, 3].
  expect([send.mock.calls, draft.value, warning.mock.calls.length]).toEqual([
    [],
    { name: '仓管', enabled: false, menuIds: [2, 3], secret: '' },
    1,
  ])
  await save()
  expect([stored, dirty.value]).toMatchObject([{ enabled: false, menuIds: [2, 3] }, false])
})

test('what is typed while it is saved stays, and what was sent goes', async () => {
  const answer = deferred<void>()
  const { draft, save, dirty } = await edit()
  draft.value.secret = 'sk'
  send.mockImplementationOnce(() => answer.promise)
  const saved = save()
  // Lets the save get as far as the pending answer. Without this, `enabled` would change before
  // the draft is copied for sending and would go out with it.
  await flushPromises()
  draft.value.enabled = false
  answer.resolve()
  await saved
  await flushPromises()
  // After the answer, changes are measured by what was sent. `secret` is still 'sk' as sent, so it
  // counts as untouched and follows the record to ''; `enabled` was sent as true and is false now,
  // so it stays and keeps the draft dirty.
  expect([draft.value, dirty.value]).toEqual([
    { name: '仓管', enabled: false, menuIds: [1, 2], secret: '' },
    true,
  ])
})

test('what is typed while the record is compared stays beside what a colleague has changed', async () => {
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { draft, save } = await edit()
  draft.value.name = '仓库主管'
  stored = { ...stored, enabled: false }
  const slow = deferred<void>()
  // The save's own reading now waits for this promise, so that the secret is typed between the
  // press and the comparison.
  reading = slow.promise
  const saved = save()
  await flushPromises()
  draft.value.secret = 'sk'
  slow.resolve()
  await saved
  expect(draft.value).toEqual({ name: '仓库主管', enabled: false, menuIds: [1, 2], secret: 'sk' })
})

test('where both have changed the same, the user decides', async () => {
  const confirm = vi
    .spyOn(modal, 'confirm')
    .mockImplementation((settings) => (settings.onCancel?.(), () => {}))
  const { draft, save } = await edit()
  draft.value.name = '仓库主管'
  stored = { ...stored, name: '仓管员' }
  await save()
  // Cancel leaves both sides alone: nothing is sent, and the user's name stays in the field.
  expect([confirm.mock.calls.length, send.mock.calls.length, draft.value.name]).toEqual([1, 0, '仓库主管'])
  confirm.mockImplementation((settings) => (settings.onOk?.(), () => {}))
  send.mockRejectedValueOnce(new Error('refused'))
  await expect(save()).rejects.toThrow('refused')
  // The answer given before the refused request still counts, so this press sends without a third
  // question.
  await save()
  expect([confirm.mock.calls.length, stored.name]).toEqual([2, '仓库主管'])
})

test('what is typed into a line that came with a later reading counts as a change', async () => {
  const order = shallowRef({ lines: [] as { id: number; qty: number }[] })
  const store = vi.fn(async (_draft: typeof order.value) => undefined)
  const { result } = mountComposable(() =>
    useDraft(() => order.value, { toDraft: copyOf<typeof order.value>, send: store }),
  )
  order.value = { lines: [{ id: 1, qty: 5 }] }
  await flushPromises()
  // The line came with the second reading. If the draft and the copy that it is measured by shared
  // this object, typing 7 would change both and `dirty` would stay false.
  result.draft.value.lines[0]!.qty = 7
  expect(result.dirty.value).toBe(true)
  await result.save()
  expect(store.mock.lastCall![0]).toEqual({ lines: [{ id: 1, qty: 7 }] })
})

test('a reload that fails changes nothing of what is edited', async () => {
  const order = shallowRef<{ lines: { id: number; qty: number }[] }>()
  const { result } = mountComposable(() =>
    useDraft(() => order.value, { toDraft: (stored = { lines: [] }) => copyOf(stored), send }),
  )
  const lines = [
    { id: 1, qty: 5 },
    { id: 2, qty: 6 },
  ]
  order.value = { lines }
  await flushPromises()
  result.draft.value.lines[0]!.qty = 7
  // The missing record is skipped. Taken as a reading, it would become a draft without lines, and
  // the typed 7 could be lost with its line.
  order.value = undefined
  await flushPromises()
  order.value = { lines: copyOf(lines) }
  await flushPromises()
  expect(result.draft.value.lines.map(({ qty }) => qty)).toEqual([7, 6])
  result.reset()
  expect(result.draft.value).toEqual({ lines })
})

test.each([
  ['the own one', 'onOk', 5],
  ['the colleague’s', 'other', 7],
] as const)(
  'of a line that both have changed, %s is saved, and an added one once',
  async (_, answer, qty) => {
    vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
    vi.spyOn(modal, 'confirm').mockImplementation((settings) => {
      if (answer === 'other') settings.other?.onClick()
      else settings.onOk?.()
      return () => {}
    })
    let order = { lines: [{ id: 1, qty: 1 }] }
    const { result } = mountComposable(() => {
      const loader = useLoader(async () => copyOf(order))
      const edited = useDraft(() => loader.data.value, {
        toDraft: (saved = { lines: [] }) => copyOf(saved),
        send: async (draft) => (order = copyOf(draft)),
      })
      return { loader, edited }
    })
    await flushPromises()
    result.edited.draft.value.lines[0]!.qty = 5
    const added = { id: 2, qty: 3 }
    order = { lines: [{ id: 1, qty: 7 }, added] }
    // Brings the colleague's line into the draft before the save compares, so that the same line
    // must not be added a second time there. The typed 5 stays until the user is asked.
    await result.loader.reload()
    await result.edited.save()
    // The first press may end by showing the colleague's values instead of sending, so a second
    // one follows for both answers.
    await result.edited.save()
    expect(order).toEqual({ lines: [{ id: 1, qty }, added] })
  },
)

test("a field that is locked during a save has held it up first, when it can't take its text", async () => {
  const page = mount(
    defineComponent(() => {
      const rate = { value: 7.1 }
      const { draft, saving, save } = useDraft(() => rate, { toDraft: copyOf, send: sendRate })
      return () => [
        h(NumberInput, {
          value: draft.value.value,
          disabled: saving.value,
          'onUpdate:value': (value) => (draft.value.value = value as number),
        }),
        h('button', { onClick: save }),
      ]
    }),
    { attachTo: document.body },
  )
  await page.get('input').setValue('7.2?5')
  // `trigger('click')` moves no focus, so the blur that comes with a real press is sent by hand.
  await page.get('input').trigger('blur')
  await page.get('button').trigger('click')
  await flushPromises()
  // The save gives up before it sets `saving`. Had the field been disabled first, it would have
  // let go of the text that it refused.
  expect([sendRate.mock.calls, page.get('input').element.value]).toEqual([[], '7.2?5'])
})

test('a colleague’s new line comes into the draft once where a save numbers all lines', async () => {
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  // Ids and keys are only positions. Once material 9 is inserted second, it has id 2, which was
  // material 2's before, so matching lines by id alone would mix the two up.
  const lines = (...given: [number, number][]) => ({
    lines: given.map(([materialId, qty], at) => ({ materialId, qty, id: at + 1, key: `item-${at + 1}` })),
  })
  let order = lines([1, 10], [2, 20], [3, 30])
  const { result } = mountComposable(() => {
    const loader = useLoader(async () => copyOf(order))
    return useDraft(() => loader.data.value, {
      toDraft: (saved = { lines: [] }) => copyOf(saved),
      send: async () => undefined,
    })
  })
  await flushPromises()
  result.draft.value.lines[0]!.qty = 52
  order = lines([1, 10], [9, 90], [2, 20], [3, 30])
  await result.save()
  expect(result.draft.value.lines.map(({ materialId }) => materialId)).toEqual([1, 9, 2, 3])
})

test.each(['nothing else', 'another right'])(
  'a right that was granted without an answer is taken back, with %s',
  async (more) => {
    const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
    const { draft, save } = await edit()
    draft.value.menuIds = [1, 2, 3]
    // The server stores the rights, but the page sees a failure, so it can't know whether 3 has
    // been granted.
    send.mockImplementationOnce(async ({ menuIds }) => {
      stored = { ...stored, menuIds }
      throw new Error('504')
    })
    await expect(save()).rejects.toThrow('504')
    const menuIds = more === 'another right' ? [1, 2, 4] : [1, 2]
    // With 'nothing else' the draft is back at what the page has read, [1, 2], and must be sent
    // all the same to take 3 away. The 3 in the record is the user's own, so no warning about a
    // colleague may appear.
    draft.value.menuIds = menuIds
    await save()
    expect([stored.menuIds, draft.value.menuIds, warning.mock.calls]).toEqual([menuIds, menuIds, []])
  },
)

test('after a lost answer, the way back to what was stored is a change to save', async () => {
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { draft, save, dirty, reset } = await edit()
  draft.value.enabled = false
  send.mockImplementationOnce(async ({ enabled }) => {
    stored = { ...stored, enabled }
    throw new Error('504')
  })
  await expect(save()).rejects.toThrow('504')
  reset()
  // The page's record still says true, so after the reset the fields equal what they are measured
  // by. `edits.isOut` alone keeps the draft dirty, and without it the stored false would stay.
  expect(dirty.value).toBe(true)
  await save()
  expect([stored.enabled, dirty.value]).toEqual([true, false])
})

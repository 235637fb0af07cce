/*
 * Plays a random user, a slow and failing server and a colleague against a real form drawer, and
 * checks after each step that what was sent is what the form showed. Requests wait in a queue
 * until a step answers one of them, in any order. Each save is recorded with what was typed and
 * shown when Save was pressed and with the last reading of the record. At the end the queue is
 * emptied, refused entries are mended, and the form must be saved and closed.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import PaneTabs from '@/components/common/PaneTabs'
import LineItemsTable from '@/components/table/LineItemsTable.vue'
import { asAsked } from '@/composables/inputScope'
import { testRouter } from '@/composables/testing'
import { useFormDrawer } from '@/composables/useFormDrawer'
import { message, modal } from '@/ui'
import { isRefused } from '@/utils/number'
import { copyOf } from '@/utils/sameContent'
import FormDrawer from './FormDrawer.vue'
import NumberInput from './NumberInput.vue'
import SearchSelect from './SearchSelect.vue'

/** `SEEDS=500` tries as many, `SEED=17` repeats one; `STEPS=200` lets the user do so much. */
const { SEED, SEEDS = SEED ? 1 : 6, STEPS = 60 } = process.env
/**
 * By default seeds 1 to 6 run; SEED=17 with SEEDS=3 gives 17, 18 and 19.
 */
const seeds = Array.from({ length: Number(SEEDS) }, (_, index) => Number(SEED ?? 1) + index)

interface Line {
  id?: number
  key: string
  qty: number | null
}
interface Order {
  id?: number
  name: string
  customerId: number | null
  price: number | null
  lines: Line[]
}

const CUSTOMERS = [
  { id: 1, code: 'C1', name: '杭州云栖' },
  { id: 2, code: 'C2', name: '苏州远帆' },
]
const priceFor = (customerId: number) => customerId * 100
/**
 * Small, so that a fifth line already lies on a second page, out of the user's reach until it is
 * opened.
 */
const PAGE = 4
/** From here on each typed number is another one. */
const FIRST = 10

/**
 * A multiplicative generator: its products stay far below 2^53 and so exact, and its results lie
 * between 0 and 1, both excluded. A seed of 0 would stay 0 for good.
 */
const randomBy = (seed: number) => () => {
  seed = (seed * 48271) % 2147483647
  return seed / 2147483647
}

/**
 * Choices of user, server and colleague draw from this one sequence, so one more draw anywhere
 * changes the rest of a seed's run.
 */
let random: () => number
const chance = (share: number) => random() < share
const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!

/** What the server has been asked for, and answers when it likes. */
let due: { settle: () => void; fail: () => void }[] = []
/** Counts what is stored without the form knowing it. */
let news = 0

function ask<Answer>(answer: () => Answer, isSave = false): Promise<Answer> {
  return new Promise((resolve, reject) => {
    // The answer is worked out when it is given, not when it is asked for: a reading shows what is
    // stored by then, and a save is stored only then.
    due.push({
      settle: () => resolve(answer()),
      fail() {
        // What is saved may have arrived, and only the answer is lost.
        if (isSave && chance(0.5) && ++news) answer()
        reject(Object.assign(new Error('away'), { handled: true }))
      },
    })
  })
}

async function answerOne(fails: boolean): Promise<void> {
  // With an empty queue nothing is taken out and the step passes idly.
  const [next] = due.splice(Math.floor(random() * due.length), 1)
  if (fails) next?.fail()
  else next?.settle()
  await flushPromises()
}

async function answerAll(): Promise<void> {
  do {
    while (due.length) await answerOne(false)
    // A turn of the timers lets delayed requests, such as a search after its pause, join the queue
    // before it counts as empty.
    await new Promise((resolve) => setTimeout(resolve))
    await flushPromises()
  } while (due.length)
}

beforeEach(() => {
  due = []
  document.body.innerHTML = ''
  for (const kind of ['success', 'warning', 'error'] as const)
    vi.spyOn(message, kind).mockReturnValue(undefined as never)
})
afterEach(() => vi.restoreAllMocks())

function openPage(stored: Map<number, Order>, typed: Map<string, string>) {
  // The last reading is added only for a record that was stored before; a new one has nothing of a
  // colleague's to lose.
  const sent: { payload: Order; shown: Order; expected: Map<string, string>; read?: Order }[] = []
  /** What the form was told last about its record. */
  let read: Order | undefined
  let keys = 0
  const blank = (): Order => ({
    name: '',
    customerId: null,
    price: null,
    lines: [{ key: `new ${++keys}`, qty: 1 }],
  })
  /** What stood in the fields when Save was pressed. */
  let pressed: Order
  let typedThen = new Map<string, string>()
  const isLocked = ref(false)

  // Nothing is ever taken out of the store, so its size plus one is a free id.
  function save(payload: Order, id = stored.size + 1): number {
    const isKnown = stored.has(id)
    sent.push({ payload: copyOf(payload), shown: pressed, expected: typedThen, ...(isKnown && { read }) })
    // Lines are numbered anew by their place at each save: those of order 2 become 200, 201 and so
    // on.
    const lines = payload.lines.map(({ qty }, index) => ({ key: '', id: id * 100 + index, qty }))
    stored.set(id, { ...payload, id, lines })
    return id
  }

  const page = defineComponent(() => {
    const drawer = useFormDrawer<Order, { id: number }, Order>({
      emptyForm: blank,
      fetch: ({ id }) =>
        ask(() => {
          // A copy, since colleagues change the stored order in place and the last reading must
          // stay as it was.
          const order = copyOf(stored.get(id)!)
          read = order
          // Each reading gives the lines new keys, so a line can be recognized across readings by
          // its id alone.
          return { ...order, lines: order.lines.map((line) => ({ ...line, key: `read ${++keys}` })) }
        }),
      toPayload: ({ name, customerId, price, lines }) => ({ name, customerId, price, lines }),
      create: (order) => ask(() => save(order), true),
      update: (id, order) => ask(() => save(order, id), true),
    })
    const { form, inputs } = drawer
    lifted = drawer

    async function choose(customerId: number | null): Promise<void> {
      const order = form.value
      order.customerId = customerId
      if (!customerId) return
      // The customer's price may now replace a typed one, so the typed price is no longer
      // expected, not even by a save that was pressed already.
      for (const each of [typed, typedThen]) each.delete('price')
      const isAsAsked = asAsked(() => [order.customerId, order.price])
      // A failed request leaves the price as it stands.
      const price = await ask(() => priceFor(customerId)).catch(() => undefined)
      if (price !== undefined && isAsAsked()) order.price = price
    }

    const head = () => [
      h('div', { class: 'name' }, [
        h('input', {
          value: form.value.name,
          onInput: ({ target }: Event) => (form.value.name = (target as HTMLInputElement).value),
        }),
      ]),
      h('div', { class: 'customer' }, [
        h(SearchSelect as never, {
          value: form.value.customerId,
          disabled: isLocked.value,
          pause: 0,
          find: (text: string) =>
            ask(() => CUSTOMERS.filter(({ code, name }) => `${code} ${name}`.includes(text))),
          optionLabel: ({ code, name }: (typeof CUSTOMERS)[number]) => `${code} ${name}`,
          'onUpdate:value': (id: number | null) => void inputs.fills(choose(id)),
        }),
      ]),
      h('div', { class: 'price' }, [
        h(NumberInput, {
          value: form.value.price,
          'onUpdate:value': (price: number | null) => (form.value.price = price),
        }),
      ]),
    ]
    const lines = () =>
      h(
        LineItemsTable as never,
        {
          items: form.value.lines,
          columns: [{ title: '数量', key: 'qty', width: 100 }],
          pagination: { pageSize: PAGE },
        },
        {
          'cell.qty': ({ record }: { record: Line }) =>
            h(NumberInput, {
              value: record.qty,
              max: 1000,
              'onUpdate:value': (qty: number | null) => (record.qty = qty),
            }),
        },
      )
    const items = [
      { key: 'head', label: '单头' },
      { key: 'lines', label: '明细' },
    ]
    return () =>
      h(FormDrawer, { drawer: drawer as never }, () =>
        h(
          PaneTabs,
          { items },
          {
            contentRender: ({ item }: { item: { key: string } }) => (item.key === 'head' ? head() : lines()),
          },
        ),
      )
  })

  // Setup fills this in while the page is mounted, which is done before the return below reads it.
  let lifted!: ReturnType<typeof useFormDrawer<Order, { id: number }, Order>>
  mount(page, { attachTo: document.body, global: { plugins: [testRouter()] } })
  return {
    drawer: lifted,
    sent,
    // Answers the new state, so that a caller can act just when the field got locked.
    lock: (locked: boolean) => (isLocked.value = locked),
    press() {
      // A press during a save takes no new picture, or the running save would be compared with
      // later input. The map is copied because typing goes on in the old one.
      if (!lifted.saving.value) [pressed, typedThen] = [copyOf(lifted.form.value), new Map(typed)]
      return lifted.submit().catch(() => undefined)
    },
  }
}

const fieldOf = (selector: string) => document.querySelector<HTMLInputElement>(`${selector} input`)
/**
 * What a user couldn't get at is left alone: a missing field, a disabled one, or one in an inert
 * part.
 */
const isReachable = (field: Element | null | undefined) =>
  Boolean(field && !field.closest('[inert]') && !(field as HTMLInputElement).disabled)

/**
 * Goes through the events of real typing in their order, with the blur last, as fields may take
 * their text only when they are left.
 */
function write(field: HTMLInputElement, text: string, key?: 'Tab'): void {
  field.focus()
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
  if (key) field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  field.blur()
}

test.each(seeds)(
  'what stands in a form is what is sent, whoever is slow or faster: seed %i',
  async (seed) => {
    // Small neighbouring seeds would start almost alike, 1 to 6 all with a first number below
    // 0.0002; multiplied, seed 1 starts near 0.18 and seed 2 near 0.36.
    random = randomBy(seed * 7919)
    const stored = new Map<number, Order>()
    /** What the user has typed since the form opened, by field. */
    const typed = new Map<string, string>()
    const { drawer, sent, lock, press } = openPage(stored, typed)
    let count = FIRST
    let questions = 0
    let agrees = false
    const askedAbout: string[] = []
    vi.spyOn(modal, 'confirm').mockImplementation((question) => {
      questions++
      // The pair names one opening and one state of the store; if it comes up twice, the user was
      // asked again about nothing new.
      if (question.other) askedAbout.push(`opening ${drawer.opening.value}, change ${news}`)
      // Of two changes of the same field, the user's own counts.
      if (agrees || question.other) question.onOk?.()
      else question.onCancel?.()
      return () => undefined
    })

    /** The lines by their ids, since their keys are new at each reading. */
    const touched = new Set<unknown>()
    const idOf = (name: string) => drawer.form.value.lines.find(({ key }) => key === name)?.id

    // The name is the class of a field in the head or the key of a line. For a field out of reach
    // nothing is noted, as nothing is written.
    async function type(name: string, text: string, key?: 'Tab'): Promise<void> {
      const field = fieldOf(`.${name}`) ?? fieldOf(`tr[data-row-key="${name}"]`)
      if (!isReachable(field)) return
      typed.set(name, text)
      touched.add(name).add(idOf(name))
      // Choosing a customer fills in the price, which may rightly replace a colleague's.
      if (name === 'customer') touched.add('price')
      write(field!, text, key)
      await flushPromises()
    }
    const shownLines = () =>
      [...document.querySelectorAll<HTMLElement>('tr[data-row-key]:not([hidden])')].map(
        ({ dataset }) => dataset.rowKey!,
      )

    async function openAnything(): Promise<void> {
      // A save still under way keeps its own copy of what was typed, so clearing here doesn't
      // weaken its check.
      typed.clear()
      touched.clear()
      const ids = [...stored.keys()]
      // Once something is stored, six openings in ten edit it; the others are split between a
      // blank form and one whose prefill arrives late.
      if (ids.length && chance(0.6)) drawer.openEdit({ id: pick(ids) }).catch(() => undefined)
      else if (chance(0.5)) void drawer.openCreate()
      else void drawer.openCreate(ask(() => ({ name: `预填 ${++count}` }))).catch(() => undefined)
      await flushPromises()
    }

    async function close(): Promise<void> {
      // Taken before closing. Text typed during a save or a reading is left out, as then the form
      // may close or change for another reason.
      const [before, hadTyped] = [
        questions,
        typed.has('name') && !drawer.saving.value && !drawer.loading.value,
      ]
      agrees = chance(0.5)
      await drawer.close()
      agrees = false
      if (!drawer.open.value && hadTyped)
        expect(questions, 'typed text is gone without a question').toBeGreaterThan(before)
    }

    function changeAsColleague(): void {
      const order = stored.size ? stored.get(pick([...stored.keys()])) : undefined
      if (!order) return
      news++
      const { lines } = order
      // Ids from 10,000 up keep clear of those given at a save, and the counter makes the quantity
      // one of a kind.
      const line = { key: '', id: 10_000 + ++count, qty: count }
      pick([
        () => (order.name = `同事 ${++count}`),
        () => (order.price = ++count),
        () => lines[0] && (order.lines = lines.with(0, { ...lines[0], qty: ++count })),
        () => (order.lines = lines.toSpliced(Math.floor(random() * lines.length), 0, line)),
        () => (order.lines = lines.slice(1)),
        () => (order.lines = lines.toReversed()),
      ])()
    }

    // The weights add up to 103, so about every fifth step answers a request. Some texts are wrong
    // on purpose: "1O" holds a letter, 5000 is over the maximum, and X9 fits no customer.
    const doings: [weight: number, () => unknown][] = [
      [10, () => type('name', `名称 ${++count}`)],
      [8, () => type('price', pick([`${++count}`, `${++count}.5`, '1O', '45,50']))],
      [
        14,
        () =>
          shownLines().length > 0 &&
          type(pick(shownLines()), pick([`${++count}`, `${++count}`, '1O', '5000'])),
      ],
      [10, () => type('customer', pick(['C1', 'C2', 'X9']), 'Tab')],
      [
        4,
        () =>
          isReachable(fieldOf('.name')) &&
          drawer.form.value.lines.push({ key: `own ${++count}`, qty: count }),
      ],
      [
        2,
        () => {
          if (!isReachable(fieldOf('.name'))) return
          const line = drawer.form.value.lines.pop()
          // A removed line is neither expected in the next save nor counted as a colleague's line
          // that got lost.
          typed.delete(line?.key ?? '')
          touched.add(line?.id)
        },
      ],
      [
        6,
        () =>
          pick([
            ...document.querySelectorAll<HTMLElement>('.ant-pagination-item, .ant-tabs-tab-btn'),
            null,
          ])?.click(),
      ],
      [3, () => isReachable(fieldOf('.name')) && lock(chance(0.3)) && typed.delete('customer')],
      [20, () => answerOne(chance(0.15))],
      [10, () => void press()],
      [5, close],
      [8, changeAsColleague],
      [3, () => drawer.saving.value || void drawer.renew().catch(() => undefined)],
    ]
    const total = doings.reduce((sum, [weight]) => sum + weight, 0)
    function doAnything(): unknown {
      // Walks along the weights until the number is used up: 0.1 gives 10.3, less 10 for the name
      // leaves 0.3, less 8 falls below zero, so a price is typed.
      let at = random() * total
      return doings.find(([weight]) => (at -= weight) < 0)![1]()
    }

    function check(): void {
      expect(new Set(askedAbout).size, 'the same is asked twice').toBe(askedAbout.length)
      const keys = drawer.form.value.lines.map(({ key }) => key)
      expect(new Set(keys).size, 'two lines have one key').toBe(keys.length)
      // Emptied while it is read, so each save is checked once.
      for (const { payload, shown, expected, read } of sent.splice(0)) {
        expect([payload, ...payload.lines].some(isRefused), 'a refused number is sent').toBe(false)
        // Quantities up to 10, such as the 1 of a blank line or the 7 of a mended one, may repeat.
        // Greater ones come from the counter, so a repeat means that merging has doubled a line.
        const amounts = payload.lines.flatMap(({ qty }) => (qty && qty > FIRST ? qty : []))
        expect(new Set(amounts).size, 'a line stands there twice').toBe(amounts.length)
        if (read) {
          for (const name of ['name', 'price'] as const)
            if (!touched.has(name)) expect(payload[name], `a colleague's ${name} is gone`).toBe(read[name])
          // Compared in order, so lines that a colleague has moved must keep their new places,
          // too. Lines without an id are the user's own and left out.
          const untouched = ({ lines }: Order) =>
            lines.filter(({ id }) => id && !touched.has(id)).map(({ id, qty }) => `${id}: ${qty}`)
          expect(untouched(payload), 'lines of a colleague are gone').toEqual(untouched(read))
        }
        for (const [name, text] of expected) {
          if (name === 'name') expect(payload.name).toBe(text)
          else if (name === 'price') expect(payload.price).toBe(Number(text))
          else if (name === 'customer')
            expect(CUSTOMERS.find(({ id }) => id === payload.customerId)?.code).toBe(text)
          else {
            // A line that somebody else has changed, too, bears another key since.
            const line = shown.lines.find(({ key }) => key === name)
            if (line) expect(line.qty).toBe(Number(text))
          }
        }
        // Catches lines that were lost, added or moved between the press and the sending, whoever
        // typed them.
        expect(payload.lines.map(({ qty }) => qty)).toEqual(shown.lines.map(({ qty }) => qty))
      }
    }

    await openAnything()
    for (let step = 0; step < Number(STEPS); step++) {
      if (!drawer.open.value) await openAnything()
      await doAnything()
      await flushPromises()
      check()
    }

    // Once all answers have come, whatever stands there can be saved.
    await answerAll()
    check()
    // A locked customer field couldn't be mended below, since typing skips disabled fields.
    lock(false)
    if (!drawer.open.value) await openAnything()
    await answerAll()
    // Several rounds, because an answer can bring up a new question or fault, and mending skips
    // fields that can't be reached yet.
    for (let tries = 0; drawer.open.value && tries < 6; tries++) {
      for (const field of document.querySelectorAll<HTMLElement>('[data-refused]')) {
        // A field in a line goes by its row's key, one in the head by the class of the element
        // around it.
        const name = field.closest<HTMLElement>('tr')?.dataset.rowKey ?? field.parentElement!.className
        await (name === 'customer' ? type(name, 'C1', 'Tab') : type(name, '7'))
      }
      await answerAll()
      // Not awaited yet: the save waits for an answer that only the next call gives, so awaiting
      // it here would never end.
      const saved = press()
      await answerAll()
      await saved
    }
    check()
    expect(drawer.open.value, 'the form can no longer be saved').toBe(false)
  },
)

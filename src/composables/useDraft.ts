import { computed, getCurrentInstance, ref, watch, type ComputedRef, type Ref } from 'vue'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { isSameStored, mergeEdits } from '@/utils/mergeEdits'
import { copyOf } from '@/utils/sameContent'
import { latest, readAgain } from '@/utils/stored'
import { trimTexts } from '@/utils/texts'
import { carryOver } from './carryOver'
import { useInputScope } from './inputScope'
import { useAction } from './useAction'
import { useDirtyGuard } from './useDirtyGuard'

interface DraftOptions<Draft extends object, Stored extends object | undefined, Body> {
  /** What its fields show of the record, and until that is there. */
  toDraft: (stored: Stored) => Draft
  /** Checks what the fields can't, and tells the user itself; false stops the save. */
  check?: (draft: Draft) => boolean | Promise<boolean>
  /** What of a draft counts and is sent; without it, all. */
  toBody?: (draft: Draft) => Body
  send: (body: Body, stored: NonNullable<Stored>) => Promise<unknown>
  /** The message key of the toast. */
  successKey?: string | null
  /** What a field is called, where no `a-form-item` names it. */
  nameOf?: (field: string) => string | undefined
  /** Reads the record again; what was typed after the press stays. */
  reload?: () => unknown
}

interface EditedDraft<Draft> {
  draft: Ref<Draft>
  dirty: ComputedRef<boolean>
  saving: Readonly<Ref<boolean>>
  reset: () => void
  save: () => Promise<void>
}

/**
 * The working copy of settings, rights and the like, which stand on the page itself. `stored` is the record as the page has
 * read it: when that is read again, what the user has changed stays and the rest follows. While there is none, as after a
 * failed reload, all stays as it is.
 */
export function useDraft<Draft extends object, Stored extends object | undefined, Body = Draft>(
  stored: () => Stored,
  {
    toDraft,
    check,
    toBody,
    send,
    successKey = 'common.msg.saved',
    nameOf,
    reload,
  }: DraftOptions<Draft, Stored, Body>,
): EditedDraft<Draft> {
  const draft = ref(toDraft(stored())) as Ref<Draft>
  /** What the user's changes are measured by. */
  const before = ref(copyOf(draft.value)) as Ref<Draft>
  const bodyOf = (values: Draft) => (toBody ? toBody(values) : values) as Body
  const isSame = (one: Draft, other: Draft) => isSameStored(bodyOf(one), bodyOf(other))
  const dirty = computed(() => edits.isOut.value || !isSame(draft.value, before.value))
  const saving = ref(false)
  const inputs = useInputScope()
  const component = getCurrentInstance()
  const store = useAction(sendDraft, { successKey, reload: () => reload?.() })
  /** What stood in the fields when the user saved, what it is measured by, and the record that it goes onto. */
  let pressed = { before: draft.value, own: draft.value }
  let record: Stored | undefined
  const edits = carryOver({
    async read() {
      const given = stored()
      if (given) await readAgain([given])
      record = given && latest(given)
      if (!record) {
        message.warning(translate(given ? 'common.msg.recordGone' : 'common.msg.loadFailed'))
        return undefined
      }
      const now = toDraft(record)
      return isSameStored(now, pressed.before) ? pressed : { ...pressed, now }
    },
    follow(value, isTheirs) {
      const now = toDraft(record!)
      // What was typed after the press stays.
      show(merged(now, isTheirs).value, now)
      pressed = { before: now, own: value }
    },
    toBody: bodyOf,
    element: () => (component?.vnode.el as Node | undefined)?.parentElement ?? undefined,
    nameOf,
  })

  watch(stored, follow)
  useDirtyGuard(dirty, saving, discard)

  function show(value: Draft, now: Draft): void {
    draft.value = value
    // Lines that only somebody else has changed are the same objects in both.
    before.value = copyOf(now)
  }

  function reset(): void {
    const record = stored()
    if (record) show(toDraft(record), toDraft(record))
    else draft.value = copyOf(before.value)
  }

  function discard(): void {
    edits.settle()
    reset()
  }

  function follow(record: Stored): void {
    if (!record) return
    // Which of two changes counts is asked when the user saves.
    const now = toDraft(record)
    const { value, base } = merged(now)
    show(value, base)
    edits.settle(now)
  }

  const merged = (now: Draft, isTheirs = false) =>
    mergeEdits({ before: edits.measure(before.value, now), own: draft.value, now }, isTheirs)

  let isPressed = false

  async function save(): Promise<void> {
    if (isPressed) return
    isPressed = true
    try {
      if (!(await inputs.filled()) || inputs.showRefusal()) return
      // Pages lock their fields by this, and a locked field would give up what it has refused.
      saving.value = true
      trimChanges()
      if (check && !(await check(draft.value))) return
      pressed = { before: copyOf(before.value), own: copyOf(draft.value) }
      await edits.send((current) => store(current, record!))
    } finally {
      isPressed = saving.value = false
    }
  }

  /** What the user hasn't touched stays as it is stored. */
  function trimChanges(): void {
    const isChanged = ([name, value]: [string, unknown]) =>
      !isSameStored(value, before.value[name as keyof Draft])
    const changed = Object.fromEntries(Object.entries(draft.value).filter(isChanged))
    trimTexts(changed)
    Object.assign(draft.value, changed)
  }

  async function sendDraft(own: Draft, record: NonNullable<Stored>): Promise<void> {
    await send(bodyOf(own), record)
    before.value = own
  }

  return { draft, dirty, saving, reset, save }
}

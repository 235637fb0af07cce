import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { isRefusal } from '@/api/client'
import { message } from '@/ui'
import { confirmed } from '@/utils/confirmed'
import { translate } from '@/utils/i18n'
import { mergeEdits } from '@/utils/mergeEdits'
import { copyOf } from '@/utils/sameContent'
import { latest, readAgain, renewShown } from '@/utils/stored'
import { trimTexts, withoutBlanks } from '@/utils/texts'
import { carryOver, type CarriedEdits } from './carryOver'
import { inputScope, type InputScope } from './inputScope'
import { lookAt, lookAtDecided, type Look, type Standing } from './lookAt'
import { sendingSafely } from './lostAnswers'
import { useSaveKey } from './saveKey'
import {
  failToLoad,
  isAsOffered,
  storedRecord,
  tellHandled,
  withoutId,
  type RecordId,
  type RecordOptions,
  type StoredRecord,
} from './storedRecord'
import { useDirtyGuard } from './useDirtyGuard'

export interface FormDrawerOptions<Form extends object, Row extends object, Payload, Id extends RecordId>
  extends Standing, RecordOptions<Form, Row> {
  /** Runs during every opening, for option lists; a create gives it null. */
  beforeOpen?: (row: Row | null) => unknown
  /** For what is new, but does something to existing records: those that the page has read, and must be seen as with `decides`. */
  about?: ((form: Form) => object | readonly object[] | null | undefined) | null
  /**
   * Reads again what the form takes a part of, such as an order's open goods, and shows it; answers whether that is as it was.
   * It runs before the rules, so that they know what others have taken or given back, and after a refusal: the form may be
   * half-filled.
   */
  recheck?: (form: Form) => boolean | Promise<boolean>
  /** Checks what the fields' rules can't, such as the lines, and tells the user itself; false stops the save. */
  check?: (form: Form) => boolean | Promise<boolean>
  /** While false the save button is disabled. */
  canSave?: () => boolean
  /** Answers the new id, or a record that holds it. */
  create?: (payload: Payload) => Promise<unknown>
  update?: (id: Id, payload: Payload) => Promise<unknown>
  /** Saves what belongs to the record but has requests of its own; `create` must answer the id then. */
  saveRest?: (id: Id, payload: Payload) => Promise<unknown>
  /** Without it the payload is the form without its `id`. */
  toPayload?: (form: Form) => Payload
  /** Gets the saved record's id, and what `create` or `update` answered. */
  onSuccess?: (id: Id, answer: unknown) => unknown
  /** A function gets the answer, which may tell that the record went to approval; an empty text shows nothing. */
  successMessage?: string | ((answer: unknown) => string)
}

/** A form edits what exists, or says whether what it makes has to do with that. */
type Subject = { update: object } | { about: object | null }

/** What a form component of the kit offers here. */
interface Validating {
  validate: () => Promise<unknown>
  nativeElement?: Element
}

export interface FormDrawer<Form extends object = object, Row extends object = object> {
  open: Ref<boolean>
  loading: Ref<boolean>
  saving: Ref<boolean>
  formRef: Ref<Validating | null | undefined>
  form: Ref<Form>
  /** The record that is edited, as it is stored now: for what the dialog says about it. */
  record: Readonly<Ref<Row | undefined>>
  isEdit: Readonly<Ref<boolean>>
  dirty: Readonly<Ref<boolean>>
  canSave?: () => boolean
  /** Counts the openings: the fields belong to one. */
  opening: Readonly<Ref<number>>
  /** What looks something up for the form joins it here; its fields do so by themselves. */
  inputs: InputScope
  /** For what the form changes by itself, which nobody has to save. */
  adjust: (change: () => void) => void
  /** Opens at once; values that are still on their way fill it, and nothing closes it again. */
  openCreate(values?: Partial<Form> | Promise<Partial<Form> | null | undefined>): Promise<void>
  openEdit(row: Row): Promise<void>
  /** Reads the record again after something else has changed it, such as an import. What the user has typed stays. */
  renew: () => Promise<void>
  submit: () => Promise<void>
  close: () => Promise<void>
}

/** What the drawer, modal or page around a form needs of it. */
export type FormFrame = Omit<FormDrawer, 'dirty' | 'record' | 'openCreate' | 'openEdit' | 'renew'>

export interface FormTitles {
  /** For creating and editing alike. */
  title?: string
  createTitle?: string
  editTitle?: string
}

export const formTitle = ({ isEdit }: FormFrame, { title, createTitle, editTitle }: FormTitles): string =>
  (isEdit.value ? editTitle : createTitle) ??
  title ??
  translate(isEdit.value ? 'common.action.edit' : 'common.action.add')

let prefilling = false

/** Opens a form that counts as unsaved from the start; the function opens it before it waits for anything. */
export function openPrefilled<Result>(opening: () => Result): Result {
  prefilling = true
  try {
    return opening()
  } finally {
    prefilling = false
  }
}

/** A form from its opening until it closes, or opens for something else. What comes later belongs to nobody. */
interface Life<Form, Row> {
  row?: Row | null
  /** The existing record that is edited, or about which is decided. */
  existing?: StoredRecord<Form>
  /** The form's values by what was stored when it was filled. */
  stored?: Form
  /** The changes to an existing record. */
  edits?: CarriedEdits<Form>
  /** What its user has seen of the records that are changed, or about which something is decided or made. */
  subject?: Look
  /** The last save has stored the record, but not what is stored apart from it. */
  isPartlyStored?: boolean
}

/** One create-and-edit form: opening, loading, unsaved changes, saving and closing. */
export function useFormDrawer<
  Form extends object,
  Row extends object = { id: number },
  Payload = Partial<Form>,
  Id extends RecordId = number,
>(options: FormDrawerOptions<Form, Row, Payload, Id> & Subject): FormDrawer<Form, Row> {
  const { key = 'id', canSave, emptyForm } = options
  const open = ref(false)
  const loading = ref(false)
  const saving = ref(false)
  const opening = ref(0)
  const formRef = shallowRef<Validating | null>()
  const form = ref(emptyForm()) as Ref<Form>
  /** Nothing until the form is filled. */
  const snapshot = ref<string>()
  const idOf = (record: object) => (record as Record<string, Id | null | undefined>)[key]
  // Another key may be typed into a new form, so the form can't tell whether its record exists.
  const storedKey = shallowRef<Id | null>()
  const recordId = computed(() => (key === 'id' ? idOf(form.value) : storedKey.value))
  const isEdit = computed(() => recordId.value != null)
  const inputs = inputScope()
  const dirty = computed(
    () =>
      open.value &&
      snapshot.value !== undefined &&
      (textOf(form.value) !== snapshot.value || inputs.isRefusing()),
  )
  const mayClose = useDirtyGuard(dirty, saving, () => {
    open.value = false
  })
  const { send, maySend, forget } = sendingSafely()
  const present = shallowRef<Life<Form, Row>>({})
  const isOver = (life: Life<Form, Row>) => life !== present.value || !open.value

  function show(values: Form, id: Id | null | undefined): void {
    form.value = id == null ? values : { ...values, [key]: id }
    storedKey.value = id
  }

  /** `fill` gives the form's values once they are known. */
  async function begin(life: Life<Form, Row>, initial: Form, fill: () => unknown): Promise<void> {
    const prefilled = prefilling
    const { row } = (present.value = life)
    show(initial, row && idOf(row))
    forget()
    inputs.end()
    opening.value++
    open.value = true
    saving.value = false
    snapshot.value = undefined
    loading.value = true
    try {
      const [values] = await Promise.all([
        fill() as Promise<Form | undefined>,
        options.beforeOpen?.(row ?? null),
      ])
      if (isOver(life)) return
      if (!values) open.value = false
      else if (values !== initial) show(values, row && (idOf(values) ?? idOf(row)))
      const subject = row ? undefined : options.about?.(form.value)
      if (subject) life.subject = lookAtDecided([subject].flat(), options)
      snapshot.value = prefilled ? '' : textOf({ ...form.value, ...life.stored })
    } catch (error) {
      if (!isOver(life)) open.value = false
      throw error
    } finally {
      if (life === present.value) loading.value = false
    }
  }

  function adjust(change: () => void): void {
    const isUntouched = snapshot.value !== undefined && !dirty.value
    change()
    if (isUntouched) snapshot.value = textOf(form.value)
  }

  function openCreate(given?: Partial<Form> | Promise<Partial<Form> | null | undefined>): Promise<void> {
    const filled = (values?: Partial<Form>) => ({ ...emptyForm(), ...values })
    if (!(given instanceof Promise)) {
      const values = filled(given)
      return begin({}, values, () => values)
    }
    return begin({}, emptyForm(), async () => {
      const values = await given
      return values && filled(values)
    })
  }

  /** Opens the record as it is stored now, unless a colleague has dealt with it since the page has read it. */
  function openEdit(row: Row): Promise<void> {
    const existing = storedRecord(row, options)
    const life: Life<Form, Row> = { row, existing }
    life.edits = editsOf(life, existing)
    return begin(life, emptyForm(), async () => {
      await existing.open()
      const record = existing.record()
      life.stored = existing.values(latest(record) ?? record) ?? (await failToLoad())
      life.subject = options.decides
        ? lookAtDecided([...new Set([row, record])], options)
        : lookAt([record], { statusMayChange: true })
      return (await isAsOffered(row, latest(record))) ? copyOf(life.stored) : undefined
    })
  }

  /** The open form goes on with what is stored now. */
  function follow(life: Life<Form, Row>, stored: Form, values: Form): void {
    life.stored = stored
    show(copyOf(values), recordId.value)
    snapshot.value = textOf({ ...form.value, ...stored })
  }

  async function renew(): Promise<void> {
    const life = present.value
    const { existing } = life
    if (!existing || !life.stored) return
    loading.value = true
    try {
      await readAgain([existing.record()])
      const now = existing.values()
      if (!now || isOver(life)) return
      const { value, base, both } = mergeEdits({ before: life.stored, own: form.value, now })
      follow(life, base, value)
      // Which of two changes counts is asked when the user saves.
      if (!both.length) life.subject = life.subject!.anew()
    } finally {
      if (life === present.value) loading.value = false
    }
  }

  function payloadOf(values: Form): Payload {
    const own = copyOf(values)
    return options.toPayload ? options.toPayload(own) : (withoutId(own) as Payload)
  }

  /** What a colleague has dealt with isn't offered any more. Whoever has typed something is asked first. */
  function leave(handled?: object): void {
    if (handled) tellHandled(handled)
    else message.warning(translate('common.msg.recordGone'))
    saving.value = false
    void close()
  }

  /** Whether the user has seen what the save decides about. It is over once a colleague has dealt with that. */
  async function subjectOf(life: Life<Form, Row>): Promise<'seen' | 'changed' | 'over'> {
    const { subject, existing } = life
    if (!subject || (existing && !options.decides)) return 'seen'
    if ((await subject.again()) === 'same' || isOver(life)) return 'seen'
    const handled = subject.handled()
    const left = subject.anew()
    const isGone = existing ? !existing.values() : left.state() === 'gone'
    if (!handled && !isGone) return 'changed'
    life.subject = left
    leave(handled)
    return 'over'
  }

  function editsOf(life: Life<Form, Row>, existing: StoredRecord<Form>): CarriedEdits<Form> {
    let now: Form | undefined
    return carryOver({
      async read() {
        // What is decided about was read a moment ago.
        const state = options.decides ? life.subject!.state() : await life.subject!.again()
        now = existing.values()
        if (isOver(life)) return undefined
        if (!now && options.fetch) {
          message.warning(translate('common.msg.recordGone'))
          return undefined
        }
        if (!now && !(await maySaveUnseen())) return undefined
        const isSame = (state ?? 'same') === 'same'
        return { before: life.stored!, own: copyOf(form.value), now: isSame ? undefined : now }
      },
      follow(values) {
        if (isOver(life)) return
        follow(life, now!, values)
        life.subject = life.subject!.anew()
      },
      toBody: payloadOf,
      isPartlyStored: () => Boolean(life.isPartlyStored),
      element: () => formRef.value?.nativeElement,
    })
  }

  /** What has changed is on the screen now, and the next press counts. */
  async function showFirst(life: Life<Form, Row>): Promise<undefined> {
    life.subject = life.subject!.anew()
    message.warning(translate('common.msg.changedMeanwhile'))
  }

  async function save(life: Life<Form, Row>, values: Form) {
    life.isPartlyStored = false
    const payload = payloadOf(values)
    const known = recordId.value
    const answer = await send(async () =>
      known == null ? options.create?.(payload) : options.update?.(known, payload),
    )
    const id = known ?? answeredId(answer) ?? idOf(values)
    if (id == null) return { id, answer }
    try {
      await options.saveRest?.(id, payload)
    } catch (error) {
      // The record exists by now: the next try must neither create it again nor take it for a colleague's.
      if (!isOver(life)) show(form.value, id)
      life.isPartlyStored = true
      if (known == null) void renewShown()
      throw error
    }
    return { id, answer }
  }

  /** Servers also answer nothing, or that it has worked. */
  function answeredId(answer: unknown): Id | null | undefined {
    if (answer && typeof answer === 'object') return idOf(answer)
    return /^\d+$/.test(String(answer)) ? (answer as Id) : undefined
  }

  function successText(answer: unknown): string {
    const { successMessage = translate('common.msg.saveSuccess') } = options
    return typeof successMessage === 'function' ? successMessage(answer) : successMessage
  }

  /** One press: what stands in the fields then is checked, compared and sent, and they rest until the server has answered. */
  async function submit(): Promise<void> {
    // A form that is closing still has its buttons.
    if (saving.value || !open.value || loading.value) return
    const life = present.value
    saving.value = true
    try {
      if (!(await inputs.filled()) || canSave?.() === false) return
      trimTexts(form.value)
      if (options.recheck && !(await options.recheck(form.value)))
        return void message.warning(translate('common.msg.changedMeanwhile'))
      if (!(await isValid(formRef.value))) return
      if (options.check && !(await options.check(form.value))) return
      if (!(await maySend())) return
      const subject = await subjectOf(life)
      if (subject === 'over' || isOver(life)) return
      const send = (values: Form) => (subject === 'seen' ? save(life, values) : showFirst(life))
      const saved = await (life.edits ? life.edits.send(send) : send(copyOf(form.value)))
      if (!saved) return
      const { id, answer } = saved
      if (!isOver(life)) open.value = false
      const text = successText(answer)
      if (id == null && options.saveRest) message.warning(translate('common.msg.savedInPart'))
      else if (text) message.success(text)
      options.onSuccess?.(id as Id, answer)
    } catch (error) {
      if (isRefusal(error)) {
        void renewShown()
        void options.recheck?.(form.value)
      }
      throw error
    } finally {
      if (life === present.value) saving.value = false
    }
  }

  async function close(): Promise<void> {
    if (await mayClose()) open.value = false
  }

  watch(open, (isOpen) => isOpen || inputs.end(), { flush: 'sync' })
  onScopeDispose(inputs.end)
  useSaveKey(open, () => formRef.value?.nativeElement, submit)

  return {
    open,
    loading,
    saving,
    formRef,
    form,
    record: computed(() => {
      const { row } = present.value
      return row ? (latest(row) ?? row) : undefined
    }),
    isEdit,
    dirty,
    canSave,
    opening,
    inputs,
    adjust,
    openCreate,
    openEdit,
    renew,
    submit,
    close,
  }
}

/** A long list can't tell how a record stands that has left its filter, nor whether it has been deleted. */
const maySaveUnseen = () =>
  confirmed({
    title: translate('components.formDrawer.unseenTitle'),
    content: translate('components.formDrawer.unseenContent'),
    okText: translate('components.formDrawer.saveUnseen'),
    okType: 'danger',
    cancelText: translate('system.role.keepEditing'),
  })

/** By what would be sent, where blanks around a text don't count. */
const textOf = (form: object) => JSON.stringify(form, withoutBlanks)

/** The fields show their own messages, the first of them in sight. */
async function isValid(form: Validating | null | undefined): Promise<boolean> {
  try {
    await form?.validate()
    return true
  } catch {
    return false
  }
}

import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { isRefusal, markHandled, showRequestError } from '@/api/client'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { hasRefusal } from '@/utils/refusedFields'
import { renewShown, shownAbout } from '@/utils/shownData'
import { trimTexts, withoutBlanks } from '@/utils/texts'
import { sendingSafely } from './lostAnswers'
import { lookAt, type Look } from './lookAt'
import { askBeforeOverwriting, isOverwriting } from './overwriting'
import { useDirtyGuard } from './useDirtyGuard'

export type RecordId = string | number

export interface FormDrawerOptions<Form extends object, Row extends object, Payload, Id extends RecordId> {
  /** A fresh form with the page's defaults. */
  emptyForm: () => Form
  /** The field that names a record, where that isn't `id`. */
  key?: string
  /** Runs during every opening, for option lists; a create gives it null. */
  beforeOpen?: (row: Row | null) => unknown
  /**
   * Reads the whole record, once more before an update. Without it the row itself is edited, and the list that holds it tells
   * whether somebody has changed it.
   */
  fetch?: (row: Row) => Promise<object>
  /**
   * For a dialog that approves, pays or accepts a record: the one that is edited, or the given one. What a colleague has
   * changed about it must be seen first, as with `decides` of `useAction`.
   */
  decides?: true | ((form: Form) => object | null | undefined)
  /** Checks what the fields' rules can't, such as the lines, and tells the user itself; false stops the save. */
  check?: (form: Form) => boolean | Promise<boolean>
  /** While false the save button is disabled. */
  canSave?: () => boolean
  /** Answers the new id, or a record that holds it. */
  create?: (payload: Payload) => Promise<unknown>
  update?: (id: Id, payload: Payload) => Promise<unknown>
  /** Saves what belongs to the record but has requests of its own; `create` must answer the id then. */
  saveRest?: (id: Id, payload: Payload) => Promise<unknown>
  /** Reads again what the fields stand on, such as what is still to deliver, when the server has refused the save. */
  onRefused?: (form: Form) => unknown
  /** Without it the payload is the form without its `id`. */
  toPayload?: (form: Form) => Payload
  /** Gets the saved record's id, and what `create` or `update` answered. */
  onSuccess?: (id: Id, answer: unknown) => unknown
  /** A function gets the answer, which may tell that the record went to approval; an empty text shows nothing. */
  successMessage?: string | ((answer: unknown) => string)
}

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
  isEdit: Readonly<Ref<boolean>>
  dirty: Readonly<Ref<boolean>>
  canSave?: () => boolean
  openCreate(values?: Partial<Form>): Promise<void>
  openEdit(row: Row): Promise<void>
  submit: () => Promise<void>
  close: () => Promise<void>
}

/** What the drawer, modal or page around a form needs of it. */
export type FormFrame = Omit<FormDrawer, 'dirty' | 'openCreate' | 'openEdit'>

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

/** The open forms, the latest on top: only that one answers the keyboard. */
const openForms = new Set<object>()

/** One create-and-edit form: opening, loading, unsaved changes, saving and closing. */
export function useFormDrawer<
  Form extends object,
  Row extends object = { id: number },
  Payload = Partial<Form>,
  Id extends RecordId = number,
>(options: FormDrawerOptions<Form, Row, Payload, Id>): FormDrawer<Form, Row> {
  const { key = 'id', canSave } = options
  const open = ref(false)
  const loading = ref(false)
  const saving = ref(false)
  const formRef = shallowRef<Validating | null>()
  const form = ref(options.emptyForm()) as Ref<Form>
  const snapshot = ref('')
  const idOf = (record: object) => (record as Record<string, Id | null | undefined>)[key]
  // Another key may be typed into a new form, so the form can't tell whether its record exists.
  const storedKey = shallowRef<Id | null>()
  const recordId = computed(() => (key === 'id' ? idOf(form.value) : storedKey.value))
  const isEdit = computed(() => recordId.value != null)
  const dirty = computed(
    () =>
      open.value &&
      !loading.value &&
      (textOf(form.value) !== snapshot.value || hasRefusal(formRef.value?.nativeElement)),
  )
  const mayClose = useDirtyGuard(dirty, saving, () => {
    open.value = false
  })
  let newestOpening = 0
  let submitting = false
  const { send, forget } = sendingSafely()
  /** The record that is edited, as it was stored when the form read it. */
  let source: { row: Row; stored: Form; list?: Look<unknown[]> } | undefined
  let look: Look<unknown[]> | undefined

  function show(values: Form, id: Id | null | undefined): void {
    form.value = id == null ? values : { ...values, [key]: id }
    storedKey.value = id
  }

  /** An opening that the user has left for another one changes nothing any more. */
  async function openWith(initial: Form, row: Row | null): Promise<void> {
    const prefilled = prefilling
    const ticket = ++newestOpening
    show(initial, row && idOf(row))
    forget()
    source = undefined
    look = lookAtSubject(row)
    open.value = true
    loading.value = true
    try {
      const [record] = await Promise.all([
        row && (options.fetch ? options.fetch(row) : row),
        options.beforeOpen?.(row),
      ])
      if (ticket !== newestOpening) return
      if (row) {
        const id = (record && idOf(record)) ?? idOf(row)
        if (!record || (id == null && options.update)) await failToLoad()
        else show(asForm(record), id)
        const list = options.fetch || !options.update ? undefined : lookAtListed(row)
        if (options.fetch || list) source = { row, stored: copyOf(form.value), list }
      }
      snapshot.value = prefilled ? '' : textOf(form.value)
    } catch (error) {
      if (ticket === newestOpening) open.value = false
      throw error
    } finally {
      if (ticket === newestOpening) loading.value = false
    }
  }

  const openCreate = (values?: Partial<Form>) => openWith({ ...options.emptyForm(), ...values }, null)
  const openEdit = (row: Row) => openWith(options.emptyForm(), row)

  const asForm = (record: object): Form => ({ ...options.emptyForm(), ...withoutServerFields(record) })
  const payloadOf = (values: Form): Payload =>
    options.toPayload ? options.toPayload(values) : (withoutId(values) as Payload)

  function lookAtSubject(row: Row | null): Look<unknown[]> | undefined {
    const subject =
      typeof options.decides === 'function' ? options.decides(form.value) : options.decides && row
    return subject ? lookAt<unknown[]>([subject]) : undefined
  }

  /** Whether the user has seen what the save decides about. */
  async function isSeen(): Promise<boolean> {
    const state = (await look?.again()) ?? 'same'
    if (state === 'same') return true
    message.warning(translate(state === 'gone' ? 'common.msg.recordGone' : 'common.msg.changedMeanwhile'))
    look = look?.anew()
    return false
  }

  /** A colleague may have saved the record while the form was open. */
  async function mayOverwrite(): Promise<'save' | 'stay' | 'reload'> {
    const id = recordId.value
    if (!source || id == null) return 'save'
    const { row, list } = source
    // The server knows best about what the list has no more.
    if (list && (await list.again()) !== 'changed') return 'save'
    const record = list ? (list.latest([row])[0] as Row) : await options.fetch!(row)
    if (!record) return failToLoad()
    const latest = copyOf({ ...asForm(record), [key]: id })
    const versions = { before: source.stored, now: latest, own: form.value }
    if (!isOverwriting(versions, list ? ownFieldsOf : payloadOf)) return 'save'
    const choice = await askBeforeOverwriting(versions, formRef.value?.nativeElement)
    if (choice === 'save') source.stored = latest
    else if (list) source.row = record as Row
    return choice
  }

  /** A list's row also tells what has come of the record, which no form sends. */
  function ownFieldsOf(values: Form): unknown {
    const own = Object.keys(options.emptyForm())
    return options.toPayload
      ? options.toPayload(values)
      : Object.fromEntries(Object.entries(values).filter(([name]) => own.includes(name)))
  }

  async function save() {
    const payload = payloadOf(form.value)
    const known = recordId.value
    const answer = await send(async () =>
      known == null ? options.create?.(payload) : options.update?.(known, payload),
    )
    // From now on a difference is the user's own.
    source = undefined
    const id =
      known ?? (answer && typeof answer === 'object' ? idOf(answer) : (answer as Id)) ?? idOf(form.value)
    if (id == null) return { id, answer }
    try {
      await options.saveRest?.(id, payload)
    } catch (error) {
      // The record exists by now: the next try must not create it again.
      show(form.value, id)
      if (known == null) void renewShown()
      throw error
    }
    return { id, answer }
  }

  function successText(answer: unknown): string {
    const { successMessage = translate('common.msg.saveSuccess') } = options
    return typeof successMessage === 'function' ? successMessage(answer) : successMessage
  }

  // A form that is closing still has its buttons.
  const isReady = () => open.value && !loading.value

  async function submit(): Promise<void> {
    if (submitting || !isReady() || canSave?.() === false) return
    submitting = true
    let choice: Awaited<ReturnType<typeof mayOverwrite>> = 'stay'
    try {
      trimTexts(form.value)
      // The check of the fields waits for what they still look up.
      saving.value = true
      if (!(await isValid(formRef.value))) return
      if (options.check && !(await options.check(form.value))) return
      if (!(await isSeen())) return
      choice = await mayOverwrite()
      if (choice !== 'save' || !isReady()) return
      const { id, answer } = await save()
      open.value = false
      const text = successText(answer)
      if (text) message.success(text)
      options.onSuccess?.(id as Id, answer)
    } catch (error) {
      if (isRefusal(error)) {
        void renewShown()
        void options.onRefused?.(form.value)
      }
      throw error
    } finally {
      saving.value = false
      submitting = false
      if (choice === 'reload' && source) void openEdit(source.row)
    }
  }

  async function close(): Promise<void> {
    if (await mayClose()) open.value = false
  }

  function saveByKeyboard(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    if ([...openForms].at(-1) !== form || isElsewhere(event.target)) return
    event.preventDefault()
    void submit()
  }

  /** In a dialog above the form, such as a preview or a question. */
  function isElsewhere(target: EventTarget | null): boolean {
    const dialog = target instanceof Element && target.closest('[role=dialog]')
    const element = formRef.value?.nativeElement
    return Boolean(dialog && element && !dialog.contains(element))
  }

  watch(
    open,
    (isOpen) => {
      openForms.delete(form)
      if (isOpen) openForms.add(form)
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => openForms.delete(form))
  useEventListener('keydown', saveByKeyboard)

  return {
    open,
    loading,
    saving,
    formRef,
    form,
    isEdit,
    dirty,
    canSave,
    openCreate,
    openEdit,
    submit,
    close,
  }
}

const lookAtListed = (row: object): Look<unknown[]> | undefined =>
  shownAbout([row])?.holds?.(row) ? lookAt<unknown[]>([row]) : undefined

/** By what would be sent, where blanks around a text don't count. */
const textOf = (form: object) => JSON.stringify(form, withoutBlanks)

const copyOf = <Form>(form: Form): Form => JSON.parse(JSON.stringify(form)) as Form

/** The request itself succeeded, so nobody has told the user yet. */
function failToLoad(): Promise<never> {
  showRequestError(translate('common.msg.loadFailed'))
  return markHandled(new Error('The record is missing or has no key'))
}

/** The fields show their own messages, the first of them in sight. */
async function isValid(form: Validating | null | undefined): Promise<boolean> {
  try {
    await form?.validate()
    return true
  } catch {
    return false
  }
}

function withoutServerFields(record: object): object {
  const {
    createTime: _created,
    updateTime: _updated,
    children: _children,
    ...fields
  } = record as Record<string, unknown>
  return fields
}

export function withoutId(record: object): object {
  const { id: _id, ...fields } = withoutServerFields(record) as Record<string, unknown>
  return fields
}

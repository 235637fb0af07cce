import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { isRefusal, markHandled, showRequestError } from '@/api/client'
import { message } from '@/ui'
import { confirmed } from '@/utils/confirmed'
import { translate } from '@/utils/i18n'
import { mergeEdits } from '@/utils/mergeEdits'
import { copyOf } from '@/utils/sameContent'
import { hasMovedOn, latest, readAgain, renewShown, shownWith, statusOf } from '@/utils/stored'
import { nameOf } from '@/utils/recordName'
import { trimTexts, withoutBlanks } from '@/utils/texts'
import { carryOver, type CarriedEdits } from './carryOver'
import { inputScope, type InputScope } from './inputScope'
import { lookAtDecided, type Look, type Standing } from './lookAt'
import { sendingSafely } from './lostAnswers'
import { useDirtyGuard } from './useDirtyGuard'

export type RecordId = string | number

export interface FormDrawerOptions<
  Form extends object,
  Row extends object,
  Payload,
  Id extends RecordId,
> extends Standing {
  /** A fresh form with the page's defaults. */
  emptyForm: () => Form
  /** The field that names a record, where that isn't `id`. */
  key?: string
  /** Runs during every opening, for option lists; a create gives it null. */
  beforeOpen?: (row: Row | null) => unknown
  /** Asks for the whole record, once more before it is saved. Without it, the row itself is edited, as its page has read it. */
  fetch?: (row: Row) => Promise<object>
  /** What the form shows of such a row, where that differs from its fields. */
  toForm?: (row: Row) => object
  /**
   * For a dialog that approves, pays, accepts or carries on the record, and opens by `openEdit`: all that a colleague has
   * changed about it must be seen first, in a detail all that this shows. The form shows nothing of it but what `toForm` says.
   */
  decides?: true
  /** The same for what is new, but does something to existing records: those that the page has read. */
  about?: ((form: Form) => object | readonly object[] | null | undefined) | null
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

/** The open forms, the latest on top: only that one answers the keyboard. */
const openForms = new Set<object>()

/** A form from its opening until it closes, or opens for something else. What comes later belongs to nobody. */
interface Life<Form, Row> {
  row?: Row | null
  /** What the user looks at besides the form's fields: who decides about a record in its detail, all of that. */
  shown?: readonly object[]
  /** What was stored when the form was filled. */
  stored?: Stored<Form>
  /** The changes to an existing record. */
  edits?: CarriedEdits<Form>
  /** The existing record that something new is about. */
  subject?: Look
  /** The last save has stored the record, but not what is stored apart from it. */
  isPartlyStored?: boolean
}

interface Stored<Form> {
  values: Form
  /** With what the form doesn't show. */
  whole: string
  status: unknown
}

/** One create-and-edit form: opening, loading, unsaved changes, saving and closing. */
export function useFormDrawer<
  Form extends object,
  Row extends object = { id: number },
  Payload = Partial<Form>,
  Id extends RecordId = number,
>(options: FormDrawerOptions<Form, Row, Payload, Id> & Subject): FormDrawer<Form, Row> {
  const { key = 'id', canSave, emptyForm } = options
  // A dialog that decides asks for something of its own.
  const { toForm = (record: Row) => (options.decides && !options.fetch ? {} : record) } = options
  const isWholeDecided = options.decides && !options.standsOn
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
      life.subject = subject ? lookAtDecided([subject].flat(), options) : undefined
      snapshot.value = prefilled ? '' : textOf({ ...form.value, ...life.stored?.values })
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
    const life: Life<Form, Row> = { row, shown: isWholeDecided ? shownWith(row) : [row] }
    life.edits = editsOf(life, row)
    return begin(life, emptyForm(), async () => {
      life.stored = (await readStored(life, row, latest(row) ?? row)) ?? (await failToLoad())
      return (await isAsOffered(row, life.stored)) ? copyOf(life.stored.values) : undefined
    })
  }

  /** The open form goes on with what is stored now. */
  function follow(life: Life<Form, Row>, stored: Stored<Form>, values: Form): void {
    life.stored = stored
    show(copyOf(values), recordId.value)
    snapshot.value = textOf({ ...form.value, ...stored.values })
  }

  async function readStored(
    { shown }: Life<Form, Row>,
    row: Row,
    now = latest(row),
  ): Promise<Stored<Form> | undefined> {
    const record = options.fetch ? await options.fetch(row) : now
    const id = (record && idOf(record)) ?? idOf(row)
    if (!record || (id == null && options.update)) return undefined
    const fields = withoutServerFields(toForm(record as Row))
    const values = copyOf({ ...emptyForm(), ...fields, ...(id != null && { [key]: id }) })
    // The save takes these blanks off, which must not count as the user's change.
    trimTexts(values)
    const whole = JSON.stringify(
      options.standsOn ? options.standsOn(record) : [record, options.decides && shown?.map(latest)],
    )
    return { values, whole, status: statusOf(record) }
  }

  async function renew(): Promise<void> {
    const life = present.value
    const { row, stored } = life
    if (!row || !stored) return
    loading.value = true
    try {
      const now = await readStored(life, row)
      if (!now || isOver(life)) return
      const { value, base, both } = mergeEdits({ before: stored.values, own: form.value, now: now.values })
      // Which of two changes counts is asked when the user saves.
      follow(life, { ...now, values: base, whole: (both.length ? stored : now).whole }, value)
    } finally {
      if (life === present.value) loading.value = false
    }
  }

  function payloadOf(values: Form): Payload {
    const own = copyOf(values)
    return options.toPayload ? options.toPayload(own) : (withoutId(own) as Payload)
  }

  /** What a colleague has dealt with isn't offered any more. Whoever has typed something is asked first. */
  function leave(handled?: object): undefined {
    if (handled) tellHandled(handled)
    else message.warning(translate('common.msg.recordGone'))
    saving.value = false
    void close()
  }

  /** Whether the user has seen what the save decides about. */
  async function isSubjectSeen(life: Life<Form, Row>): Promise<boolean> {
    const state = (await life.subject?.again()) ?? 'same'
    if (state === 'same') return true
    if (isOver(life)) return false
    const handled = life.subject!.handled()
    life.subject = life.subject!.anew()
    if (handled || life.subject.state() === 'gone') leave(handled)
    else message.warning(translate('common.msg.changedMeanwhile'))
    return false
  }

  function editsOf(life: Life<Form, Row>, row: Row): CarriedEdits<Form> {
    let now: Stored<Form> | undefined
    return carryOver({
      async read() {
        const { values: before, whole, status } = life.stored!
        if (options.decides || !options.fetch) await readAgain(life.shown!)
        now = await readStored(life, row)
        if (isOver(life)) return undefined
        if (!now && options.decides) return leave()
        if (!now && options.fetch) {
          message.warning(translate('common.msg.recordGone'))
          return undefined
        }
        if (!now && !(await maySaveUnseen())) return undefined
        const isSame = !now || now.whole === whole
        if (now && isWholeDecided && hasMovedOn(status, now.status)) {
          life.stored = { ...life.stored!, status: now.status }
          return leave(row)
        }
        return { before, own: copyOf(form.value), now: isSame ? undefined : now!.values }
      },
      follow: (values) => isOver(life) || follow(life, now!, values),
      toBody: payloadOf,
      decides: options.decides,
      isPartlyStored: () => Boolean(life.isPartlyStored),
      element: () => formRef.value?.nativeElement,
    })
  }

  async function save(life: Life<Form, Row>, values: Form) {
    life.isPartlyStored = false
    const payload = payloadOf(values)
    const known = recordId.value
    const answer = await send(async () =>
      known == null ? options.create?.(payload) : options.update?.(known, payload),
    )
    const id = known ?? (answer && typeof answer === 'object' ? idOf(answer) : (answer as Id)) ?? idOf(values)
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
      if (!(await isValid(formRef.value))) return
      if (options.check && !(await options.check(form.value))) return
      if (!(await maySend()) || !(await isSubjectSeen(life)) || isOver(life)) return
      const send = (values: Form) => save(life, values)
      const saved = await (life.edits ? life.edits.send(send) : send(copyOf(form.value)))
      if (!saved) return
      const { id, answer } = saved
      if (!isOver(life)) open.value = false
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
      if (life === present.value) saving.value = false
    }
  }

  async function close(): Promise<void> {
    if (await mayClose()) open.value = false
  }

  function saveByKeyboard(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || event.repeat || !(event.ctrlKey || event.metaKey)) return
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
      else inputs.end()
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => {
    openForms.delete(form)
    inputs.end()
  })
  useEventListener('keydown', saveByKeyboard)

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

/** A document whose status has changed may take no more changes: its page shows how it stands, and offers what can be done. */
async function isAsOffered(row: object, { status }: { status: unknown }): Promise<boolean> {
  const isSame = () => !hasMovedOn(statusOf(latest(row)), status)
  if (isSame()) return true
  await readAgain([row])
  // Lists may have their own word for it.
  if (!isSame()) return true
  tellHandled(row)
  return false
}

function tellHandled(record: object): void {
  const name = nameOf(latest(record) ?? record)
  message.warning(translate(name ? 'common.msg.statusChanged' : 'common.msg.changedMeanwhile', { name }))
}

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

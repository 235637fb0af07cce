import { computed, onBeforeUnmount, onMounted, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { useDirtyGuard } from './useDirtyGuard'

export type RecordId = string | number

export interface FormDrawerOptions<Form extends object, Row extends object, Payload, Id extends RecordId> {
  /** A fresh form with the page's defaults. */
  emptyForm: () => Form
  /** Runs during every opening, for option lists; a create gives it null. */
  beforeOpen?: (row: Row | null) => unknown
  /** Reads the whole record; without it the row itself is edited. */
  fetch?: (row: Row) => Promise<object>
  create?: (payload: Payload) => Promise<unknown>
  update?: (id: Id, payload: Payload) => Promise<unknown>
  /** Saves what belongs to the record but has requests of its own; `create` must answer the id then. */
  saveRest?: (id: Id, payload: Payload) => Promise<unknown>
  /** Without it the payload is the form without its `id`. */
  toPayload?: (form: Form) => Payload
  onSuccess?: () => unknown
  successMessage?: string
}

/** What a form component of the kit offers here. */
interface Validating {
  validate: () => Promise<unknown>
}

export interface FormDrawer<Form extends object = object, Row extends object = object> {
  open: Ref<boolean>
  loading: Ref<boolean>
  saving: Ref<boolean>
  formRef: Ref<Validating | null | undefined>
  form: Ref<Form>
  isEdit: Readonly<Ref<boolean>>
  dirty: Readonly<Ref<boolean>>
  openCreate(values?: Partial<Form>): Promise<void>
  openEdit(row: Row): Promise<void>
  submit: () => Promise<void>
  close: () => Promise<void>
}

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
  const successMessage = options.successMessage ?? translate('common.msg.saveSuccess')
  const open = ref(false)
  const loading = ref(false)
  const saving = ref(false)
  const formRef = shallowRef<Validating | null>()
  const form = ref(options.emptyForm()) as Ref<Form>
  const snapshot = ref('')
  const recordId = computed(() => (form.value as { id?: Id | null }).id)
  const isEdit = computed(() => recordId.value != null)
  const dirty = computed(() => open.value && !loading.value && JSON.stringify(form.value) !== snapshot.value)
  const mayClose = useDirtyGuard(dirty, saving, () => {
    open.value = false
  })
  let newestOpening = 0
  let submitting = false

  /** An opening that the user has left for another one changes nothing any more. */
  async function openWith(initial: Form, prepare: () => Promise<Form | undefined>): Promise<void> {
    const prefilled = prefilling
    const ticket = ++newestOpening
    form.value = initial
    open.value = true
    loading.value = true
    try {
      const loaded = await prepare()
      if (ticket !== newestOpening) return
      if (loaded) form.value = loaded
      snapshot.value = prefilled ? '' : JSON.stringify(form.value)
    } catch (error) {
      if (ticket === newestOpening) open.value = false
      throw error
    } finally {
      if (ticket === newestOpening) loading.value = false
    }
  }

  function openCreate(values?: Partial<Form>): Promise<void> {
    return openWith({ ...options.emptyForm(), ...values }, async () => {
      await options.beforeOpen?.(null)
      return undefined
    })
  }

  function openEdit(row: Row): Promise<void> {
    const { id } = row as { id?: Id }
    return openWith({ ...options.emptyForm(), id }, async () => {
      const [record] = await Promise.all([
        options.fetch ? options.fetch(row) : row,
        options.beforeOpen?.(row),
      ])
      return { ...options.emptyForm(), ...withoutServerFields(record) }
    })
  }

  async function save(): Promise<void> {
    const payload = options.toPayload ? options.toPayload(form.value) : (withoutId(form.value) as Payload)
    let id = recordId.value
    if (id == null) id = (await options.create?.(payload)) as Id | undefined
    else await options.update?.(id, payload)
    if (id == null) return
    try {
      await options.saveRest?.(id, payload)
    } catch (error) {
      // The record exists by now: the next try must not create it again.
      form.value = { ...form.value, id }
      throw error
    }
  }

  async function submit(): Promise<void> {
    if (submitting || loading.value) return
    submitting = true
    try {
      if (!(await isValid(formRef.value))) return
      saving.value = true
      await save()
      message.success(successMessage)
      open.value = false
      options.onSuccess?.()
    } finally {
      saving.value = false
      submitting = false
    }
  }

  async function close(): Promise<void> {
    if (await mayClose()) open.value = false
  }

  function saveByKeyboard(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    if ([...openForms].at(-1) !== form) return
    event.preventDefault()
    void submit()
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
  onMounted(() => addEventListener('keydown', saveByKeyboard))
  onBeforeUnmount(() => removeEventListener('keydown', saveByKeyboard))

  return { open, loading, saving, formRef, form, isEdit, dirty, openCreate, openEdit, submit, close }
}

/** The fields show their own messages. */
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

import { computed, ref, shallowRef, watch, type Ref, type WritableComputedRef } from 'vue'
import { isExactId, showRequestError } from '@/api/client'
import { translate } from '@/utils/i18n'
import { refuseUndrawn } from './onDrawFault'
import { useLoader, type Loader, type LoaderOptions } from './useLoader'
import { useRouteDetail, type RouteDetail } from './useRouteDetail'
import type { Table } from './useTable'

/** A detail declares these, and its own ones beside them. */
export interface DetailProps {
  open?: boolean
  id?: number
  /** How often the page's other forms have saved something: the record is read again. */
  saves?: number
}
// `defineEmits` takes no interface.
export type DetailEvents = { 'update:open': [open: boolean]; changed: [] }

interface Detail<Row> {
  /** For its tag: `v-bind="detail.props"`. */
  readonly props: DetailProps & { 'onUpdate:open': (open: boolean) => void; onChanged: () => void }
  show: {
    (id: number | string): void
    (record: Row): void
    /** Makes a column's `open: detail.show` a link; nothing for a detail without an address. */
    addressOf: (record: Row) => string
  }
  /** Loads the list and the open record again. */
  reload: () => void
  /** Loads the list again, and the record when it is the open one; else that opens. */
  saved: (id: number) => void
}

/** The detail of a list's records. */
export function useDetail<Row extends { id: number }>(
  { load }: Partial<Pick<Table<Row>, 'list'>> & { load: () => unknown },
  /** The key that names the open record in the page's address; false for none. */
  { address = 'id' }: { address?: string | false } = {},
): Detail<Row> {
  const { shownId, addressOf }: ShownInAddress = address ? inAddress(address) : { shownId: ref<number>() }
  const saves = ref(0)
  const handlers = {
    'onUpdate:open': () => void (shownId.value = undefined),
    onChanged: () => void load(),
  }

  function show(record: Row | number | string): void {
    const id = typeof record === 'object' ? record.id : record
    // The address would name another record.
    if (!isExactId(id)) return showRequestError(translate('layout.requestFailed'))
    shownId.value = numberOf(id) || undefined
  }

  function reload(): void {
    saves.value++
    void load()
  }

  return {
    get props() {
      const id = shownId.value
      return { open: id !== undefined, id, saves: saves.value, ...handlers }
    },
    show: Object.assign(show, { addressOf: ({ id }: Row) => (isExactId(id) && addressOf?.(id)) || '' }),
    reload,
    saved(id) {
      if (id == null || numberOf(id) === shownId.value) return reload()
      void load()
      show(id)
    },
  }
}

/** What a number can't hold stays the text that came. */
const numberOf = (id: number | string) => (isExactId(Number(id)) ? Number(id) : id) as number

interface ShownInAddress {
  shownId: Ref<number | undefined>
  addressOf?: RouteDetail['addressOf']
}

function inAddress(key: string): ShownInAddress {
  const { detailId, detailOpen, openDetailId, addressOf } = useRouteDetail(key, (id) => /^[1-9]\d*$/.test(id))
  const shownId = computed({
    get: () => (detailId.value ? numberOf(detailId.value) : undefined),
    set: (id) => (id ? openDetailId(id) : (detailOpen.value = false)),
  })
  return { shownId, addressOf }
}

interface OpenRecord<Data> {
  open: WritableComputedRef<boolean>
  loader: Loader<Data, number>
  /** State that belongs to the open record, such as a dialog above it, and ends with it. */
  ofRecord: <Value>(initial: Value) => Ref<Value>
  /** For `reload` of an action: the record and the list are read again. */
  changed: () => Promise<void>
  /** For `reload` of a deletion, whose first argument is the id. */
  removed: (answer: unknown, id: number) => void
}

/** The detail's side: the record that its page has opened. */
export function useRecord<Data>(
  fetch: (id: number) => Promise<Data>,
  props: Readonly<DetailProps>,
  emit: { (event: 'update:open', open: boolean): void; (event: 'changed'): void },
  options: Pick<LoaderOptions<Data, number, never>, 'onLoaded' | 'beside'> = {},
): OpenRecord<NonNullable<Data>> {
  const open = computed({ get: () => Boolean(props.open), set: (isOpen) => emit('update:open', isOpen) })
  const loader = useLoader(fetch, () => props.open && props.id, { ...options, detail: true })
  watch(() => props.saves, loader.reload)
  // The frame around the record shows its name and offers its actions.
  refuseUndrawn(loader)

  function ofRecord<Value>(initial: Value): Ref<Value> {
    const state = shallowRef(initial)
    const forget = () => (state.value = initial)
    watch(() => props.open && props.id, forget, { flush: 'sync' })
    return state
  }

  function changed(): Promise<void> {
    emit('changed')
    return loader.reload()
  }

  function removed(_answer: unknown, id: number): void {
    if (numberOf(id) === props.id) open.value = false
    emit('changed')
  }

  return { open, loader, ofRecord, changed, removed }
}

/*
 * Holds the user's position in the cloud drive and derives from it the files shown, the folder
 * they lie in and the place where new things may be created. Two loaders feed it: navigation
 * brings the spaces, and the list follows the position once these are there. Changes of place go
 * through moveTo, which also takes over the typed filters and returns to the first page. Page
 * turns and reloads leave the folder alone, so the target survives them.
 */
import { computed, reactive, ref, shallowReactive, shallowRef, watch } from 'vue'
import {
  getCloudCapabilities,
  getCloudNavigation,
  listCloudFiles,
  type CloudEntry,
  type CloudFileCategory,
  type CloudFileQuery,
  type CloudPlace,
} from '@/api/cloud/drive'
import { loadAll, useLoader } from '@/composables/useLoader'
import { useUserStore } from '@/stores/user'
import { cloudRecords, cloudSource, cloudTotal, hasCloudPermission } from '@/utils/cloud/cloudFiles'
import { idsOf } from '@/utils/idsOf'

export type CloudCategory = CloudFileCategory | 'shares' | 'requests'
export type Drive = ReturnType<typeof useDrive>

type Position = Omit<CloudFileQuery, 'category'> & { category: CloudCategory; current: number; size: number }

/** Where the user is in the drive and what lies there. Rows go the moment the place changes. */
export function useDrive() {
  const ownId = useUserStore().user?.id as number | undefined
  const position = reactive<Position>({
    category: 'recent',
    ownerId: ownId,
    keyword: '',
    extension: '',
    current: 1,
    size: 20,
  })
  /** The filters as typed; they count from the next search on. */
  const typed = reactive({ keyword: '', extension: '' })
  // Ids of the ticked rows; those that are no longer shown are dropped by the watcher on rows.
  const selectedIds = ref<number[]>([])
  const navigation = useLoader(loadNavigation, undefined, {
    onLoaded() {
      // The user may have been quicker than the list of spaces.
      if (position.category === 'company') position.spaceId ??= companySpaces.value[0]?.id
    },
  })
  /** It stays while its files are read again, filtered or paged. */
  const folder = shallowRef<CloudEntry>()
  const list = useLoader(loadFiles, listQuery, {
    shared: true,
    onLoaded({ rows, total, currentFolder }) {
      folder.value = currentFolder ?? undefined
      // Steps back when a page has run empty, as after deleting its last row. On page 5 with 21
      // files left and size 20, min(4, 2) leads to page 2; with a total of 0 the fallback gives
      // page 1.
      if (!rows.length && position.current > 1)
        position.current = Math.min(position.current - 1, Math.ceil(total / position.size) || 1)
    },
  })

  const spaces = computed(() => navigation.data.value?.spaces ?? [])
  const companySpaces = computed(() => spaces.value.filter(({ kind }) => kind === 'COMPANY'))
  const rows = computed(() => list.data.value?.rows ?? [])
  /** Rows are to come; before any can be asked for, the spaces must be there. */
  const loading = computed(() => list.loading.value || (navigation.loading.value && !navigation.data.value))
  const viewsColleague = computed(
    () => position.category === 'personal' && String(position.ownerId) !== String(ownId),
  )
  /** Where new things go, if the user may create any here. */
  const target = computed<CloudPlace | undefined>(() => {
    const isOpen = position.category !== 'trash' && !viewsColleague.value
    return isOpen && hasCloudPermission(folder.value, 'create')
      ? { spaceId: folder.value!.spaceId, parentId: folder.value!.id }
      : undefined
  })

  // Sync, because target is built from folder: with a later flush, something created right after a
  // move could still land in the former place.
  watch(
    () => [position.category, position.spaceId, position.parentId, position.ownerId],
    () => (folder.value = undefined),
    { flush: 'sync' },
  )
  // Keeps the ticks of rows that are still shown; when the rows are emptied, all ticks go.
  watch(rows, (shown) => {
    const ids = new Set(idsOf(shown))
    selectedIds.value = selectedIds.value.filter((id) => ids.has(id))
  })

  function listQuery(): CloudFileQuery | undefined {
    const { category, ownerId } = position
    // Undefined means that there is no list to ask for: the spaces are not known yet, or a sharing
    // panel is open.
    if (!navigation.data.value || category === 'shares' || category === 'requests') return undefined
    // The position keeps an ownerId in other categories too, but it is sent for personal files
    // only.
    return { ...position, category, ownerId: category === 'personal' ? ownerId : undefined }
  }

  /** Goes to the first page of another place; what is asked for again is loaded again. */
  function moveTo(place: Partial<Position> = {}): void {
    const before = JSON.stringify(position)
    // A typed ".pdf" is searched as "pdf"; one leading dot is dropped.
    const filters = { keyword: typed.keyword.trim(), extension: typed.extension.trim().replace(/^\./, '') }
    // The order matters: the typed filters override any in place, and the page is reset last.
    Object.assign(position, place, filters, { current: 1 })
    // An unchanged position gives the list loader nothing to react to, so the reload is asked for
    // here.
    if (JSON.stringify(position) === before) void list.reload()
  }

  function enter(place: Partial<Position>): void {
    // Cleared before moveTo reads them, or the old filters would follow into the new place.
    typed.keyword = typed.extension = ''
    moveTo(place)
  }

  // Opens the top of a category. Without a given space, company takes the first company space; if
  // the spaces are still loading, that is undefined and the navigation loader fills it in later.
  function showCategory(category: CloudCategory, spaceId = companySpaces.value[0]?.id): void {
    const home = spaces.value.find(({ kind }) => kind === 'PERSONAL')
    const space = category === 'company' ? spaceId : category === 'personal' ? home?.id : undefined
    enter({ category, spaceId: space, parentId: undefined, ownerId: ownId })
  }

  function openFolder(entry: CloudEntry): void {
    enter({
      category: cloudSource(entry),
      spaceId: entry.spaceId,
      parentId: entry.id,
      ownerId: entry.ownerId,
    })
  }

  async function refresh(): Promise<void> {
    await Promise.all([navigation.reload(), list.reload()])
  }

  // Being reactive, this unwraps the refs: callers read and assign drive.selectedIds without
  // .value, but destructuring a value loses its updates.
  return reactive({
    ownId,
    position,
    typed,
    selectedIds,
    spaces,
    companySpaces,
    rows,
    folder,
    loading,
    viewsColleague,
    target,
    navigation: navigation.data,
    failed: computed(() => navigation.failed.value || list.failed.value),
    total: computed(() => list.data.value?.total ?? 0),
    breadcrumbs: computed(() => list.data.value?.breadcrumbs ?? []),
    inBin: computed(() => position.category === 'trash'),
    space: computed(() => spaces.value.find(({ id }) => id === (position.spaceId ?? folder.value?.spaceId))),
    moveTo,
    enter,
    showCategory,
    openFolder,
    refresh,
    // Leaves category, space, parent and owner as they are, so the folder and the target stay.
    turnPage: (current: number, size: number) => void Object.assign(position, { current, size }),
    reloadList: list.reload,
    reloadNavigation: navigation.reload,
  })
}

async function loadNavigation() {
  const [navigation, capabilities] = await loadAll([getCloudNavigation(), getCloudCapabilities()])
  return { ...navigation, documentTypes: capabilities.documentTypes ?? [] }
}

async function loadFiles(query: CloudFileQuery) {
  // Company files can't be listed without a space, so no request is sent until one is known.
  const page = query.category === 'company' && !query.spaceId ? undefined : await listCloudFiles(query)
  if (page === null) return null
  // Each row is reactive by itself, so changing one of its fields updates the view without a new
  // list.
  const rows = cloudRecords(page).map((entry) => shallowReactive(entry))
  return { rows, total: cloudTotal(page), breadcrumbs: page?.breadcrumbs, currentFolder: page?.currentFolder }
}

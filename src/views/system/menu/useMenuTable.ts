import { computed, reactive, shallowRef, watch } from 'vue'
import { listMenus, type MenuNode } from '@/api/system/menu'
import { useUnpagedTable } from '@/composables/useTable'
import { searchWord } from '@/utils/halfWidth'
import { collectParentIds, filterTree } from '@/utils/tree'

interface MenuQuery {
  name?: string
  status?: number
}

/** The menu tree, searched without asking the server again. Rows show only the children that match; `tree` has all. */
export function useMenuTable() {
  const query = reactive<MenuQuery>({})
  const applied = shallowRef<MenuQuery>({})
  const table = useUnpagedTable(listMenus, {}, { rows: (menus) => filterTree(menus, isWanted) })
  const tree = computed(() => table.answer.value ?? [])
  // Whoever types fast has searched before the menus are there.
  watch(table.answer, (_menus, before) => before || expandMatches())

  return { table: { ...table, search, reset }, query, applied, tree, expand }

  function isWanted(menu: MenuNode): boolean {
    const { name = '', status } = applied.value
    return menu.name.toLowerCase().includes(searchWord(name)) && (status == null || menu.status === status)
  }

  function expand(all: boolean): void {
    table.expandedKeys.value = all ? collectParentIds(table.list.value) : []
  }

  function search(): void {
    applied.value = { ...query }
    expandMatches()
  }

  function expandMatches(): void {
    expand(Boolean(applied.value.name) || applied.value.status != null)
  }

  function reset(): void {
    Object.assign(query, { name: undefined, status: undefined })
    search()
  }
}

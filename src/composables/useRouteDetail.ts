import { computed, onScopeDispose, watch, type ComputedRef, type WritableComputedRef } from 'vue'
import { useRoute, useRouter, type LocationQueryRaw } from 'vue-router'
import { canLeaveForms, forms, type GuardedForm } from '@/stores/unsavedForms'
import { isBackPressed } from '@/utils/layout/backPressed'

export interface RouteDetail {
  /** What the address names, while the page that asked for it is on screen. */
  detailId: ComputedRef<string | undefined>
  /** Writing false closes the detail. */
  detailOpen: WritableComputedRef<boolean>
  openDetailId: (id: string | number | null | undefined, values?: LocationQueryRaw) => void
  /** For a link to it, which can also be opened in another tab. */
  addressOf: (id: string | number) => string
}

/** Ties a detail to the page's address, so that it can be linked, reloaded and left with the back button. */
export function useRouteDetail(
  queryKey: string,
  isValid: (value: string) => boolean = () => true,
  furtherKeys: readonly string[] = [],
): RouteDetail {
  const route = useRoute()
  const router = useRouter()
  const { path } = route
  let closing = false
  let navigating = false
  /** What was unsaved before the detail opened lies below it, and stays. */
  let below: GuardedForm[] = []

  const detailId = computed(() => {
    const value = route.path === path ? route.query[queryKey] : undefined
    return typeof value === 'string' && value && isValid(value) ? value : undefined
  })

  const detailOpen = computed({
    get: () => detailId.value !== undefined,
    set: (open) => {
      if (!open && detailId.value !== undefined) close()
    },
  })

  function close(): void {
    // A second request to close, before the address has changed, would leave the page.
    if (closing || navigating) return
    closing = true
    const detailKeys = [queryKey, ...furtherKeys]
    const query = Object.fromEntries(Object.entries(route.query).filter(([key]) => !detailKeys.includes(key)))
    const page = router.resolve({ path, query, hash: route.hash })
    const { back } = router.options.history.state
    // Whoever has followed a link to the detail means the page before it.
    if (back === page.fullPath || (back && isBackPressed())) router.back()
    else void router.replace(page)
  }

  function openDetailId(id: string | number | null | undefined, values: LocationQueryRaw = {}): void {
    if (id == null || id === '' || route.path !== path) return
    void router.push({ path, query: { ...route.query, ...values, [queryKey]: String(id) }, hash: route.hash })
  }

  watch(
    detailId,
    (_id, before) => {
      if (before === undefined) below = [...forms].filter((form) => form.dirty.value)
    },
    { flush: 'sync' },
  )
  const arrive = () => void (closing = navigating = false)
  const hooks = [
    // A form that is given up on the way closes its detail, which must not start a second navigation.
    router.beforeEach(() => void (navigating = true)),
    router.afterEach(arrive),
    router.onError(arrive),
    // The router's own guard protects forms only when the page changes.
    router.beforeResolve((to) => {
      const isLeft = detailOpen.value && to.path === path && to.query[queryKey] !== detailId.value
      return closing || !isLeft || canLeaveForms([...forms].filter((form) => !below.includes(form)))
    }),
  ]
  onScopeDispose(() => hooks.forEach((remove) => remove()))

  const addressOf = (id: string | number) => router.resolve({ path, query: { [queryKey]: String(id) } }).href

  return { detailId, detailOpen, openDetailId, addressOf }
}

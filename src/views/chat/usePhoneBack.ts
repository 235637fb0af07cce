import { nextTick, onMounted, watch } from 'vue'
import { useRouteDetail } from '@/composables/useRouteDetail'

/**
 * On a phone an open conversation covers the list, and the browser's back button uncovers it. Answers what to call
 * when the list gets covered or uncovered.
 */
export function usePhoneBack(backToList: () => unknown) {
  const { detailOpen, openDetailId } = useRouteDetail('talk')
  let isCovered = false

  watch(detailOpen, (open) => {
    if (!open && isCovered) void backToList()
  })
  // After a reload no conversation is open.
  onMounted(() => nextTick(() => follow(isCovered)))
  return follow

  function follow(covered: boolean) {
    isCovered = covered
    if (!covered) detailOpen.value = false
    else if (!detailOpen.value && matchMedia('(max-width: 720px)').matches) openDetailId(1)
  }
}

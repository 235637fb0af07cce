import { onMounted, onScopeDispose, ref, type Ref } from 'vue'

/** Whether the window is as narrow as a phone; follows the window while the component is mounted. */
export function useIsMobile(): Readonly<Ref<boolean>> {
  const query = matchMedia('(max-width: 767px)')
  const isMobile = ref(query.matches)
  const follow = () => {
    isMobile.value = query.matches
  }
  onMounted(() => {
    follow()
    query.addEventListener('change', follow)
  })
  onScopeDispose(() => query.removeEventListener('change', follow))
  return isMobile
}

/*
 * Turns a media query into a ref that follows its change events until the surrounding scope is
 * disposed.
 */
import { onScopeDispose, ref, type Ref } from 'vue'

export function useMediaQuery(text: string): Readonly<Ref<boolean>> {
  const query = matchMedia(text)
  const matches = ref(query.matches)
  const follow = () => {
    matches.value = query.matches
  }
  query.addEventListener('change', follow)
  onScopeDispose(() => query.removeEventListener('change', follow))
  return matches
}

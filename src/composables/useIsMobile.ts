import type { Ref } from 'vue'
import { useMediaQuery } from './useMediaQuery'

/** Whether the window is as narrow as a phone. */
export function useIsMobile(): Readonly<Ref<boolean>> {
  return useMediaQuery('(max-width: 767px)')
}

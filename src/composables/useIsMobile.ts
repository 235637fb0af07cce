import { useMediaQuery } from '@vueuse/core'
import type { Ref } from 'vue'
import { PHONE_WIDTH } from '@/utils/constants'

/** Whether the window is as narrow as a phone. */
export function useIsMobile(): Readonly<Ref<boolean>> {
  return useMediaQuery(PHONE_WIDTH)
}

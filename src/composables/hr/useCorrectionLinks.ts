import { shallowRef, watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { useChatDocumentLink } from '@/composables/chat/useChatDocumentLink'

type OpenCorrection = (id: number | string, review?: boolean) => void

/**
 * Opens the correction that the address or a chat link names, and returns the function that does so. `showPanel`
 * brings the panel on view; the request opens once it is there.
 */
export function useCorrectionLinks(
  panel: Readonly<Ref<{ openDetail: OpenCorrection } | null>>,
  showPanel: () => void,
): OpenCorrection {
  const route = useRoute()
  const { path } = route
  const wanted = shallowRef<Parameters<OpenCorrection>>()

  const open: OpenCorrection = (...request) => {
    showPanel()
    wanted.value = request
  }

  watch([panel, wanted], () => {
    if (!panel.value || !wanted.value) return
    panel.value.openDetail(...wanted.value)
    wanted.value = undefined
  })
  watch(
    [() => route.path === path && route.query.correctionId, () => route.query.correctionReview],
    ([id, review]) => {
      if (typeof id === 'string' && /^\d+$/.test(id)) open(id, review === '1')
    },
    { immediate: true },
  )
  useChatDocumentLink('attendanceCorrection', open)

  return open
}

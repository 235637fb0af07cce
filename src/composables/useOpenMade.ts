import { onActivated } from 'vue'
import { useRoute, useRouter, type RouteLocationRaw } from 'vue-router'
import { modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { useHasPage } from './useHasPage'

/** Opens what an action has made, unless its user has gone on to another page while the server worked, or lacks that page. */
export function useOpenMade(): (made: RouteLocationRaw) => Promise<unknown> {
  const route = useRoute()
  const router = useRouter()
  const hasPage = useHasPage()
  let { path } = route
  // A part of the page may have come only after its user had left.
  onActivated(() => void (path = route.path))
  return async (made) => route.path === path && hasPage(made) && router.push(made)
}

interface Notice {
  title: string
  content: string
  okText: string
  cancelText?: string
}

/** Tells what was made, and offers to open it to those who have its page. */
export function useOfferMade(): (made: RouteLocationRaw, notice: Notice) => void {
  const router = useRouter()
  const hasPage = useHasPage()
  return (made, { title, content, okText, cancelText = translate('common.action.close') }) => {
    const offer = { okCancel: true, okText, cancelText, onOk: () => void router.push(made) }
    modal.success({ title, content, ...(hasPage(made) && offer) })
  }
}

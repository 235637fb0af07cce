import { useRouter } from 'vue-router'
import { isExternalLink } from '@/utils/layout/menus'

/** Opens a page that the menus name; some lead to other sites, which get a window of their own. */
export function useOpenPage(): (path: string) => void {
  const router = useRouter()
  return (path) => {
    if (isExternalLink(path)) window.open(path, '_blank', 'noopener')
    else void router.push(path)
  }
}

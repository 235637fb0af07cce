/*
 * Carries out what the query of the page's address asks for: a panel tab, a reference, a file or a
 * share. It waits for the drive's navigation, follows the links in that order, and then takes them
 * out of the address while keeping the other parameters and the hash. Targets supplied by the
 * caller do the actual opening.
 */
import { nextTick, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { getCloudFile, type CloudEntry } from '@/api/cloud/drive'
import { getCloudShareLanding, listCloudRequests, type CloudShareLanding } from '@/api/cloud/sharing'
import { cloudRecords } from '@/utils/cloud/cloudFiles'
import { newest } from '@/utils/newest'
import type { Drive } from './useDrive'

interface LinkTargets {
  openTab: (tab: string) => unknown
  openReference: (id: string) => unknown
  openEntry: (entry: CloudEntry) => unknown
  askForAccess: (landing: CloudShareLanding) => unknown
}

/** Opens what the address names once the drive has loaded; neither a reload nor the way back to the page does so again. */
export function useDeepLinks(drive: Drive, targets: LinkTargets): void {
  const route = useRoute()
  const router = useRouter()
  const { path } = route
  const begin = newest()

  watch([() => Boolean(drive.navigation), () => route.fullPath], async ([isLoaded]) => {
    const { tab, reference, file, share, ...rest } = route.query
    // A repeated parameter arrives as an array, of which the first value counts; a missing one
    // becomes an empty string.
    const links = [tab, reference, file, share].map((link) => [link].flat()[0] ?? '')
    // Taking the links out changes fullPath and wakes this watcher again; that run ends here
    // because no link is left.
    if (!isLoaded || route.path !== path || !links.some(Boolean)) return
    const isNewest = begin()
    // Checked after waiting, so that a slow answer opens nothing once a newer link has begun or
    // the user has left the page.
    const isCurrent = () => isNewest() && route.path === path
    await follow(links, isCurrent)
    // Until it has worked, a reload tries it again.
    if (isCurrent()) await router.replace({ path, query: rest, hash: route.hash })
  })

  async function showPanel(category: 'shares' | 'requests'): Promise<void> {
    drive.showCategory(category)
    // Lets the panel render before the caller is told which tab to open in it.
    await nextTick()
  }

  /** Whoever is asked for access comes by the same link as whoever has asked and is answered. */
  async function isAsked(): Promise<boolean> {
    const requests = await listCloudRequests({ tab: 'review', current: 1, size: 20 })
    return cloudRecords(requests).some(({ status }) => status === 'pending')
  }

  async function follow(
    [tab = '', reference, file, share]: string[],
    isCurrent: () => boolean,
  ): Promise<void> {
    const open = async (id: number | string) => {
      const entry = await getCloudFile(id)
      if (isCurrent()) await targets.openEntry(entry)
    }
    if (tab === 'requests') {
      const opened = (await isAsked()) ? 'review' : 'mine'
      if (!isCurrent()) return
      await showPanel(tab)
      targets.openTab(opened)
    } else if (['sent', 'received', 'external'].includes(tab)) {
      await showPanel('shares')
      targets.openTab(tab)
    }
    if (reference) targets.openReference(reference)
    if (file) await open(file)
    const landing = share && (await getCloudShareLanding(share))
    if (!landing || !isCurrent()) return
    // A readable share opens like a plain file link; otherwise the user is led to the shares panel
    // and asked to request access.
    if (landing.canRead) return open(landing.fileId)
    await showPanel('shares')
    await targets.askForAccess(landing)
  }
}

import { nextTick, watch } from 'vue'
import { useRoute } from 'vue-router'
import { getCloudFile, type CloudEntry } from '@/api/cloud/drive'
import { getCloudShareLanding, type CloudShareLanding } from '@/api/cloud/sharing'
import type { Drive } from './useDrive'

interface LinkTargets {
  openTab: (tab: string) => unknown
  openReference: (id: string) => unknown
  openEntry: (entry: CloudEntry) => unknown
  askForAccess: (landing: CloudShareLanding) => unknown
}

/** Opens what the address names once the drive has loaded, and again whenever it names something else. */
export function useDeepLinks(drive: Drive, targets: LinkTargets): void {
  const route = useRoute()
  const { path } = route
  const linked = () => ['tab', 'reference', 'file', 'share'].map((key) => [route.query[key]].flat()[0] ?? '')
  let followed = ''

  watch([() => Boolean(drive.navigation), () => linked().join('&')], async ([isLoaded, link]) => {
    if (!isLoaded || route.path !== path || link === followed) return
    followed = link
    await follow(() => followed === link && route.path === path)
  })

  async function showShares(): Promise<void> {
    drive.showCategory('shares')
    await nextTick()
  }

  async function follow(isCurrent: () => boolean): Promise<void> {
    const [tab = '', reference, file, share] = linked()
    const open = async (id: number | string) => {
      const entry = await getCloudFile(id)
      if (isCurrent()) await targets.openEntry(entry)
    }
    if (tab === 'requests') drive.showCategory(tab)
    else if (['sent', 'received', 'external'].includes(tab)) {
      await showShares()
      targets.openTab(tab)
    }
    if (reference) targets.openReference(reference)
    if (file) await open(file)
    const landing = share && (await getCloudShareLanding(share))
    if (!landing || !isCurrent()) return
    if (landing.canRead) return open(landing.fileId)
    await showShares()
    await targets.askForAccess(landing)
  }
}

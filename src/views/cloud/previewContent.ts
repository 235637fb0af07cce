import { getCloudFileContent, getCloudFileMedia, type CloudEntry } from '@/api/cloud/drive'
import { openCloudOffice, type CloudOfficeSession } from '@/api/cloud/office'
import { CLOUD_TEXT_PREVIEW_MAX_BYTES, cloudFileKind } from '@/utils/cloud/cloudFiles'
import { decodeText, type TextContent } from './textContent'

export interface PreviewRequest {
  file: CloudEntry
  /** An earlier version; else the current content. */
  version?: number
  edit?: boolean
}

/** At most one of these; none for a format that can't be shown. */
export interface PreviewContent {
  officeSession?: CloudOfficeSession
  mediaSource?: string
  blob?: Blob
  source?: TextContent
  isTooLarge?: boolean
}

export async function loadPreview({ file, version, edit }: PreviewRequest): Promise<PreviewContent> {
  const fetchBlob = () => getCloudFileContent(file.id, { version, download: false })
  switch (cloudFileKind(file)) {
    case 'office':
      return { officeSession: await openCloudOffice(file.id, edit ? 'edit' : 'view', version) }
    case 'audio':
    case 'video':
      return { mediaSource: (await getCloudFileMedia(file.id, version)).url }
    case 'image':
    case 'pdf':
      return { blob: await fetchBlob() }
    case 'text': {
      if ((file.sizeBytes ?? 0) > CLOUD_TEXT_PREVIEW_MAX_BYTES) return { isTooLarge: true }
      const blob = await fetchBlob()
      // The entry tells only the size of the current version.
      if (blob.size > CLOUD_TEXT_PREVIEW_MAX_BYTES) return { isTooLarge: true }
      return { source: decodeText(await blob.arrayBuffer()) }
    }
    default:
      return {}
  }
}

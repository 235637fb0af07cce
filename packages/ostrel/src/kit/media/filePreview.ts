import { type LooseMessage, mergedContent } from '../presentation/content'
import { declaredMime, type FilePreviewKind, filePreviewKind } from '../presentation/files'
import { fileMimeType } from '../services/attachments'

export interface FilePreview {
  kind: FilePreviewKind
  text: string
  /** The bytes under a type that no browser runs as a page. */
  blob: Blob
}

const TEXT_LIMIT = 1024 * 1024

/** Browsers on phones have no viewer: they would leave the frame empty without a word. */
const showsPdf = () => navigator.pdfViewerEnabled !== false

export async function readFilePreview(
  bytes: Blob,
  message: LooseMessage,
  name: string,
): Promise<FilePreview> {
  const type = fileMimeType({ name, type: declaredMime(mergedContent(message)).split(';')[0] })
  let kind = filePreviewKind(name, type)
  if (kind === 'text' && bytes.size > TEXT_LIMIT) kind = 'download'
  if (kind === 'pdf' && (!showsPdf() || (await bytes.slice(0, 5).text()) !== '%PDF-')) kind = 'download'
  return {
    kind,
    text: kind === 'text' ? await bytes.text() : '',
    blob: bytes.slice(
      0,
      bytes.size,
      kind === 'text' || kind === 'download' ? 'application/octet-stream' : type,
    ),
  }
}

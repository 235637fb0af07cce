import { TEXT_BYTES } from '../../engine/limits'
import { type LooseMessage, mergedContent } from '../presentation/content'
import { declaredMime, type FilePreviewKind, filePreviewKind } from '../presentation/files'
import { fileMimeType } from '../services/attachments'

export interface FilePreview {
  kind: FilePreviewKind
  text: string
  /** The bytes under a type that no browser runs as a page. */
  blob: Blob
}

/** Browsers on phones have no viewer: they would leave the frame empty without a word. */
const showsPdf = () => navigator.pdfViewerEnabled !== false

/** What is no UTF-8 comes from a Chinese Windows, where Excel saves lists as GBK. */
function decoded(bytes: ArrayBuffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

export async function readFilePreview(
  bytes: Blob,
  message: LooseMessage,
  name: string,
): Promise<FilePreview> {
  const type = fileMimeType({ name, type: declaredMime(mergedContent(message)).split(';')[0] })
  let kind = filePreviewKind(name, type)
  if (kind === 'text' && bytes.size > TEXT_BYTES) kind = 'download'
  if (kind === 'pdf' && (!showsPdf() || (await bytes.slice(0, 5).text()) !== '%PDF-')) kind = 'download'
  return {
    kind,
    text: kind === 'text' ? decoded(await bytes.arrayBuffer()) : '',
    blob: bytes.slice(
      0,
      bytes.size,
      kind === 'text' || kind === 'download' ? 'application/octet-stream' : type,
    ),
  }
}

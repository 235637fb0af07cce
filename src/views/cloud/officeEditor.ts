export interface EditorEvents {
  onDocumentReady: () => void
  /** True while the editor holds changes that it has not handed to the document server. */
  onDocumentStateChange: (event: { data: boolean }) => void
  onError: (event?: { data?: { errorDescription?: string } }) => void
}

export interface Editor {
  destroyEditor?: () => void
}

type EditorClass = new (containerId: string, config: { events: EditorEvents }) => Editor

const loadedEditor = () => (window as { DocsAPI?: { DocEditor?: EditorClass } }).DocsAPI?.DocEditor

/** Rejects when the address is no plain web address or gives no editor. */
export async function loadEditor(documentServerUrl: string): Promise<EditorClass> {
  const { protocol, username, password, href } = new URL(documentServerUrl, location.origin)
  if (!/^https?:$/.test(protocol) || username || password || /[?#]/.test(href))
    throw new Error('Unsafe address')
  if (!loadedEditor()) await addScript(`${href.replace(/\/$/, '')}/web-apps/apps/api/documents/api.js`)
  const editor = loadedEditor()
  if (!editor) throw new Error('The script holds no editor')
  return editor
}

function addScript(src: string): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const script = Object.assign(document.createElement('script'), { src, async: true, onload: resolve })
    script.onerror = () => {
      script.remove()
      reject(new Error('The script did not load'))
    }
    document.head.append(script)
  })
}

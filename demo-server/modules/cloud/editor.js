// The demo's office editor, which runs in the browser: a page, a sheet or slides of plain text.
{
  // How long typing must rest before the text is sent, and also how long a due sending waits while
  // another is under way.
  const PAUSE_MS = 800
  const RETRY_MS = 3000

  const STYLE = `
    .demo-editor { box-sizing: border-box; height: 100%; padding: 12px; overflow: auto; background: var(--ant-color-fill-quaternary) }
    .demo-editor p { margin: 0 0 12px; color: var(--ant-color-text-secondary); text-align: center }
    .demo-editor :is(textarea, input, button) { box-sizing: border-box; border: 1px solid var(--ant-color-border); background: var(--ant-color-bg-container); color: var(--ant-color-text); font: inherit }
    .demo-editor textarea { display: block; width: min(100%, 794px); margin: 0 auto 12px; padding: 5%; font-size: 16px; line-height: 1.8; resize: none }
    .demo-editor.docx textarea { height: calc(100% - 48px) }
    .demo-editor.pptx textarea { aspect-ratio: 16 / 9; font-size: 20px }
    .demo-editor table { border-collapse: collapse }
    .demo-editor th { padding: 2px 8px; font-weight: normal; text-align: center }
    .demo-editor td { padding: 0 }
    .demo-editor input { width: 136px; margin: 0 -1px -1px 0; padding: 4px 8px }
    .demo-editor button { display: block; margin: 12px auto; padding: 4px 16px; border-radius: 6px; cursor: pointer }`

  // Sets DOM properties and not attributes, which is why handlers can be passed as functions. An
  // aria-label needs setAttribute instead.
  function element(tag, properties, ...children) {
    const made = Object.assign(document.createElement(tag), properties)
    made.append(...children)
    return made
  }

  // Without a save address the field is read-only, which is how a session that only views is
  // shown.
  function field(tag, label, value, { saveUrl }) {
    const made = element(tag, { value, readOnly: !saveUrl, spellcheck: false })
    made.setAttribute('aria-label', label)
    return made
  }

  // Letters have no zero, hence the -1: 0 is A, 25 is Z, 26 is AA, and 27 gives A for the front
  // and B for the rest.
  const columnName = (at) =>
    (at < 26 ? '' : columnName(Math.floor(at / 26) - 1)) + String.fromCharCode(65 + (at % 26))

  /** A view shows the text in `body`, gives it back by `read`, and may `add` a row or slide. */
  function pagesView(config) {
    const { type, text, labels } = config
    const body = element('div', { style: 'display: contents' })
    const add = (lines = []) => {
      const label = type === 'docx' ? labels.content : `${labels.slide} ${body.children.length + 1}`
      body.append(field('textarea', label, lines.join('\n'), config))
    }
    // An empty text still gets one blank field, so there is somewhere to type.
    for (const lines of text.length ? text : [[]]) add(lines)
    // Reads the fields as they stand, so added slides are included. A blank one gives a single
    // empty line, not an empty list.
    const read = () => [...body.children].map(({ value }) => value.split('\n'))
    // False for a document, which keeps the button for adding from being made.
    return { body, read, add: type === 'pptx' && add }
  }

  function sheetView(config) {
    // The width is fixed on opening: the longest row, but at least 8 columns, A to H. Rows added
    // later get the same columns.
    const width = Math.max(8, ...config.text.map((cells) => cells.length))
    const columns = Array.from({ length: width }, (_, at) => columnName(at))
    const body = element(
      'table',
      {},
      element('tr', {}, element('td'), ...columns.map((name) => element('th', {}, name))),
    )
    const rows = []
    const add = (cells = []) => {
      const number = String(rows.length + 1)
      const inputs = columns.map((name, at) => field('input', name + number, cells[at] ?? '', config))
      rows.push(inputs)
      body.append(
        element('tr', {}, element('th', {}, number), ...inputs.map((input) => element('td', {}, input))),
      )
    }
    // Past the end of the text the row is undefined and becomes an empty one, so a sheet of 3 rows
    // is filled up to 15.
    for (let row = 0; row < Math.max(15, config.text.length); row++) add(config.text[row])
    return { body, add, read: () => rows.map((inputs) => inputs.map(({ value }) => value)) }
  }

  // Must be called with new, as it puts destroyEditor on the instance. Typing leads through
  // changed and handOverIn to handOver, which sends the whole text to the save address; the events
  // tell the page whether anything is still unsent.
  function DocEditor(containerId, config) {
    const { type, labels, saveUrl, events } = config
    const view = type === 'xlsx' ? sheetView(config) : pagesView(config)
    // Input events bubble, so this one handler on the root also serves fields that are added
    // later.
    const root = element(
      'div',
      { className: `demo-editor ${type}`, oninput: changed },
      element('style', {}, STYLE),
      view.body,
    )
    // Counts changes, so that handOver can tell whether anything was typed while its request was
    // under way.
    let edits = 0
    let timer
    let sending = false

    function changed() {
      edits++
      events.onDocumentStateChange({ data: true })
      handOverIn(PAUSE_MS)
    }

    function add() {
      view.add()
      const added = view.body.lastElementChild
      // A new row holds inputs, of which the first gets the focus; a new slide is itself the
      // field.
      const firstField = added.querySelector('input') ?? added
      firstField.focus()
      // An empty slide is part of the file; an empty row isn't.
      if (type === 'pptx') changed()
    }

    // There is one timer, and each call replaces it, so steady typing keeps putting the sending
    // off. A removed editor sets none, which also ends the retries of a request that was still
    // running.
    function handOverIn(pause) {
      clearTimeout(timer)
      if (root.isConnected) timer = setTimeout(handOver, pause)
    }

    /** One at a time, so that older text never overtakes newer. */
    async function handOver() {
      if (sending) return handOverIn(PAUSE_MS)
      const sent = edits
      const request = {
        method: 'PUT',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ text: view.read() }),
      }
      sending = true
      // A network failure becomes undefined and is retried like any other unsuccessful status.
      const answer = await fetch(saveUrl, request).catch(() => undefined)
      sending = false
      // A 403 is final and isn't retried by itself. After a success, the state turns clean only if
      // nothing was typed meanwhile; otherwise the timer set by that typing sends the rest.
      if (answer?.status === 403) events.onError({ data: { errorDescription: labels.ended } })
      else if (!answer?.ok) handOverIn(RETRY_MS)
      else if (sent === edits) events.onDocumentStateChange({ data: false })
    }

    if (saveUrl) root.prepend(element('p', {}, labels.hint))
    if (saveUrl && view.add) root.append(element('button', { type: 'button', onclick: add }, labels.add))
    document.getElementById(containerId).append(root)
    // Waits until the constructor has returned, so that the caller can already hold the instance
    // when it hears of readiness.
    queueMicrotask(events.onDocumentReady)

    this.destroyEditor = () => {
      clearTimeout(timer)
      root.remove()
    }
  }

  window.DocsAPI = { DocEditor }
}

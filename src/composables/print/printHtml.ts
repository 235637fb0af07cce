/** Prints a ready page through a hidden frame. */
export function printHtml(html: string): void {
  const frame = document.createElement('iframe')
  // A printed page needs no scripts, so that a text somebody forgot to escape stays harmless.
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals')
  frame.style.cssText = 'position: fixed; right: 0; bottom: 0; width: 0; height: 0; border: 0'
  document.body.append(frame)
  const page = frame.contentWindow!
  page.document.open()
  page.document.write(html)
  page.document.close()
  const removeSoon = () => setTimeout(() => frame.remove(), 500)
  page.addEventListener('afterprint', removeSoon)
  setTimeout(() => {
    page.focus()
    page.print()
    // Some browsers never report the end of printing.
    setTimeout(removeSoon, 60_000)
  }, 100)
}

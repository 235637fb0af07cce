function isCutOff(cell: HTMLElement): boolean {
  const overflows = (element: Element) => element.clientWidth > 0 && element.scrollWidth > element.clientWidth
  return cell.scrollWidth > cell.clientWidth || [...cell.querySelectorAll('*')].some(overflows)
}

function retitle({ target }: Event): void {
  const cell = target instanceof Element ? target.closest<HTMLElement>('.ant-table-cell-ellipsis') : null
  if (!cell || cell.tagName === 'TH') return
  // A title without our mark was given by the page and stays.
  if (cell.hasAttribute('title') && !cell.dataset.autoTitle) return
  const text = cell.textContent?.trim()
  if (text && isCutOff(cell)) {
    cell.title = text
    cell.dataset.autoTitle = '1'
  } else if (cell.dataset.autoTitle) {
    cell.removeAttribute('title')
    delete cell.dataset.autoTitle
  }
}

/** Shows the whole text of a cut-off table cell on hover. */
export function installEllipsisTitles(): void {
  document.addEventListener('pointerover', retitle, { passive: true })
}

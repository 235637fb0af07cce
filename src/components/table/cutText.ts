const PARTS = '.text-button, .ant-tag, .tree-cell'

/** What ends in "…" shows whole when the pointer rests on its cell. */
export function nameCutText({ target }: MouseEvent): void {
  const cell = (target as Element).closest<HTMLElement>('.ant-table-cell')
  if (!cell || (cell.title && !('cut' in cell.dataset))) return
  const isCut = [cell, ...cell.querySelectorAll<HTMLElement>(PARTS)].some(
    (part) => part.scrollWidth > part.clientWidth && getComputedStyle(part).textOverflow === 'ellipsis',
  )
  if (isCut) cell.dataset.cut = ''
  else delete cell.dataset.cut
  if (isCut) cell.title = cell.innerText
  else cell.removeAttribute('title')
}

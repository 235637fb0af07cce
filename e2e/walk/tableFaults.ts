/**
 * Measures the rendered tables of a part of the page and lists what a reader would miss in them.
 * For each visible table it looks at the heading cells first, then at up to thirty rows and the
 * total rows, and at last at the sideways scrolling of the table's body. The findings go through
 * one shared map, so a cause is told once for a column, while a second map keeps the computed
 * styles for the length of a call. Everything it needs is declared inside the function, since it
 * is sent to the browser as source text, where imports and module variables don't exist.
 */
export interface TableFault {
  cause:
    | 'leaves its cell'
    | 'is cut without "…"'
    | 'ends in "…"'
    | 'shows fewer than six characters'
    | 'breaks in the middle'
    | 'takes too much room'
    | 'is out of sight'
    | 'begins behind a pinned column'
    | 'is partly out of sight'
  /** The heading of its column. */
  column: string
  text: string
}

/**
 * What can't be read in the tables of this part of the page: contents that lie over their neighbours or are cut, words of
 * headings, figures and dates on two lines, names of which hardly anything shows, and pinned columns that hide the others. It
 * runs inside the page.
 */
export function tableFaults(part: Element): TableFault[] {
  // Decides about two checks further down: pinned columns can take too much room on a phone alone,
  // and a column that is nearly in sight is told of on wider windows alone.
  const isPhone = innerWidth < 768
  const faults = new Map<string, TableFault>()
  const styles = new Map<Element, CSSStyleDeclaration>()
  const words = new Intl.Segmenter(document.documentElement.lang, { granularity: 'word' })
  // Dates stand before plain numbers, or 2026-11-20 would match as 2026 alone. The lookbehind lets
  // no match begin inside a word or after a hyphen, so the 001 of RES-001 isn't taken for a
  // number.
  const figures =
    /(?<![\w-])(?:\d{4}-\d\d(?:-\d\d)?|\d\d:\d\d(?::\d\d)?|[A-Z]{1,6}-?\d{4,}(?:-\d+)*|(?:[¥$€] ?)?[-+]?\d[\d,]*(?:\.\d+)?%?)/g

  /** With a unit at most, or a code. The rest of a text can be guessed, that of a figure can't. */
  const isFigure = (text: string) =>
    /\d/.test(text) &&
    (/^\s*\p{L}{0,4}\s*$/u.test(text.replace(figures, '')) || /^\s*[A-Z\d]+(?:-[A-Z\d]+)*\s*$/.test(text))

  // The climbs from neighbouring texts pass the same ancestors again and again, so the style of an
  // element is asked for once.
  function styleOf(element: Element): CSSStyleDeclaration {
    let style = styles.get(element)
    if (!style) styles.set(element, (style = getComputedStyle(element)))
    return style
  }

  // Thirty cut cells of one column give one entry, with the text of the first. Later ones are
  // dropped, not counted.
  function note(cause: TableFault['cause'], column: string, text: string): void {
    const fault = { cause, column, text: text.replace(/\s+/g, ' ').trim().slice(0, 60) }
    if (!faults.has(cause + column)) faults.set(cause + column, fault)
  }

  /** What becomes of contents that stick out of their cell or of a box in it. */
  function fate(start: Element, cell: Element, box: DOMRect): TableFault['cause'] | undefined {
    // An ellipsis is drawn for the inline contents of the very block that clips them. So this
    // stays true up to and including the first block around the text; a box further out that clips
    // cuts without a sign.
    let isText = true
    for (let around: Element | null = start; around; around = around.parentElement) {
      const { overflowX, textOverflow, display } = styleOf(around)
      const frame = around.getBoundingClientRect()
      // The 1.5 px let fractions of a pixel pass.
      const sticksOut = box.right > frame.right + 1.5 || box.left < frame.left - 1.5
      // Anything but visible counts as clipping, a box that scrolls included. This is asked before
      // the cell is recognised, because the cell itself may be what clips.
      if (sticksOut && overflowX !== 'visible')
        return isText && textOverflow === 'ellipsis' ? 'ends in "…"' : 'is cut without "…"'
      if (around === cell) return sticksOut ? 'leaves its cell' : undefined
      if (display !== 'inline' && display !== 'contents') isText = false
    }
    return undefined
  }

  /** Whether a text that ends in "…" can still be told from others. */
  function showsBeginning(node: Text, cell: Element): boolean {
    const range = document.createRange()
    // Never -1 here, as inspectCell passes on no text of mere white space.
    const start = node.data.search(/\S/)
    range.setStart(node, start)
    range.setEnd(node, Math.min(start + 6, node.length))
    const { right } = range.getBoundingClientRect()
    const ellipsisWidth = parseFloat(styleOf(node.parentElement!).fontSize)
    // The edge that counts is the leftmost right edge among the cell and the clipping boxes
    // between it and the text.
    let end = cell.getBoundingClientRect().right
    for (let around = node.parentElement!; around !== cell; around = around.parentElement!)
      if (styleOf(around).overflowX !== 'visible') end = Math.min(end, around.getBoundingClientRect().right)
    // The sign is taken to be as wide as the font is high. With a font of 14 px and an edge at
    // 100, the sixth character has to end at 88 or before.
    return right <= end - ellipsisWidth + 2
  }

  // Pieces of one line can differ slightly in their bottoms, so these are put into steps of 6 px:
  // 100 and 101 both give 17, while the next line at 122 gives 20.
  const linesOf = (range: Range) =>
    new Set([...range.getClientRects()].map(({ bottom }) => Math.round(bottom / 6)))

  function inspectText(node: Text, cell: Element, column: string): void {
    const range = document.createRange()
    range.selectNodeContents(node)
    const box = range.getBoundingClientRect()
    if (box.width < 2) return
    const cause = fate(node.parentElement!, cell, box)
    // A figure such as "1,200 kg" or "RES-001" may not end in an ellipsis at all. Another text
    // may, as long as its beginning shows; the other causes are noted for any text.
    if (cause && (cause !== 'ends in "…"' || isFigure(node.data))) note(cause, column, node.data)
    else if (cause && !showsBeginning(node, cell)) note('shows fewer than six characters', column, node.data)
    // A box lower than 30 px is taken for a single line, which spares the closer look.
    if (box.height < 30 || linesOf(range).size < 2) return
    // In a heading each word has to stay whole, except segments that begin with four Chinese
    // characters or more. In other cells just the figures and dates must, so their words may wrap.
    const wholes =
      cell.localName === 'th'
        ? [...words.segment(node.data)].filter(
            (word) => word.isWordLike && !/^\p{Script=Han}{4}/u.test(word.segment),
          )
        : [...node.data.matchAll(figures)].map((match) => ({ segment: match[0], index: match.index }))
    for (const { segment, index } of wholes) {
      range.setStart(node, index)
      range.setEnd(node, index + segment.length)
      if (linesOf(range).size > 1) note('breaks in the middle', column, segment)
    }
  }

  function inspectCell(cell: HTMLTableCellElement, column: string): void {
    const texts = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const node = texts.currentNode as Text
      const element = node.parentElement!
      if (node.data.trim() && element.checkVisibility() && !element.closest('.ant-switch'))
        inspectText(node, cell, column)
    }
    const controls =
      '.ant-switch, .ant-btn-default, .ant-tag, .ant-select, .ant-picker, .ant-progress, .anticon, input, textarea, img'
    for (const control of cell.querySelectorAll<HTMLElement>(controls)) {
      const box = control.getBoundingClientRect()
      // Controls that are fully transparent are passed over, too, unlike texts, for which opacity
      // isn't asked.
      if (box.width < 2 || !control.checkVisibility({ opacityProperty: true })) continue
      // The climb begins at the parent, since the control's own frame can't cut the control.
      const cause = fate(control.parentElement!, cell, box)
      if (cause && cause !== 'ends in "…"')
        note(cause, column, control.innerText || control.ariaLabel || control.className)
      // The value of an input is no text node, so the walk over the texts misses it. Its overflow
      // shows in the scroll width instead.
      const holdsFigure = control instanceof HTMLInputElement && isFigure(control.value)
      if (holdsFigure && control.scrollWidth > control.clientWidth + 1)
        note('is cut without "…"', column, control.value)
    }
  }

  for (const table of part.querySelectorAll<HTMLElement>('.ant-table')) {
    if (!table.checkVisibility()) continue
    const headings = [...table.querySelectorAll<HTMLTableCellElement>('thead th')]
    // Headings over several columns are left out; the others are taken as the columns from left to
    // right, so that a position finds its title.
    const lowest = headings.filter(({ colSpan }) => colSpan === 1)
    for (const heading of headings) inspectCell(heading, heading.innerText)
    const rows = [
      ...[...table.querySelectorAll<HTMLTableRowElement>('.ant-table-row')].slice(0, 30),
      ...table.querySelectorAll<HTMLTableRowElement>('.total-row'),
    ]
    for (const { cells } of rows) {
      // Counts columns, not cells: after a cell that spans three columns, the position moves from
      // 2 to 5 and the next title still fits.
      let position = 0
      for (const cell of cells) {
        const title = lowest[position]?.innerText ?? ''
        position += cell.colSpan
        // Cells of a table inside this one are skipped, because the outer loop comes to that table
        // by itself.
        if (cell.closest('.ant-table') === table) inspectCell(cell, title)
      }
    }

    const frame = table.querySelector('.ant-table-body')!
    // What follows is about tables that scroll sideways, and the first row stands for all the
    // others.
    if (frame.scrollWidth <= frame.clientWidth + 1) continue
    const cells = [...(rows[0]?.cells ?? [])]
    const pinned = cells.filter((cell) => styleOf(cell).position === 'sticky')
    const covered = pinned.reduce((sum, { offsetWidth }) => sum + offsetWidth, 0)
    // The limit is two thirds of the frame but at least 200 px: 240 px for a frame of 360, and 200
    // px for one of 270.
    if (isPhone && covered > Math.max((2 * frame.clientWidth) / 3, 200))
      note('takes too much room', 'pinned columns', `${covered} of ${frame.clientWidth} px`)
    // Whoever sees most of a column doesn't look for the rest of it.
    const last = cells.findLast((cell) => !pinned.includes(cell) && cell.innerText.trim())
    const hidden = frame.scrollWidth - frame.clientWidth - frame.scrollLeft
    // With 1000 px of contents in a frame of 980, 20 px are hidden and noted. The title is looked
    // up from the right end, by a negative index.
    if (!isPhone && last && hidden > 1 && hidden < 28)
      note(
        'is partly out of sight',
        lowest.at(cells.indexOf(last) - cells.length)?.innerText ?? '',
        `${hidden} px`,
      )
    const { right } = frame.getBoundingClientRect()
    const first = cells.at(-1)?.querySelector('.row-actions > :first-child, .remove-line')
    if (first && first.getBoundingClientRect().right > right + 1)
      note('is out of sight', 'row buttons', first.textContent ?? '')
    // Once scrolled, the left edges no longer tell what a user sees on arrival.
    if (frame.scrollLeft > 0) continue
    const end = pinned.find((cell) => cell === cells.at(-1))?.getBoundingClientRect().left ?? right
    for (const input of rows[0]?.querySelectorAll('input:not([type=checkbox])') ?? []) {
      const { left, width } = input.getBoundingClientRect()
      // An input beyond the frame's right edge is merely scrolled away, and one without width
      // isn't drawn; neither is covered.
      if (width && left >= end && left < right)
        note('begins behind a pinned column', '', input.ariaLabel ?? '')
    }
  }
  return [...faults.values()]
}

/*
 * Hovers over table cells of made-up widths and checks when their whole text becomes the title:
 * while a body cell is cut off, and never over a title that the page has set.
 */
import { expect, it } from 'vitest'
import { installEllipsisTitles } from './ellipsisTitles'

installEllipsisTitles()

/**
 * The visible width is 100, so 150 counts as cut off and 100 doesn't. Both properties stay
 * configurable, or a second hover over the same cell would throw.
 */
function hover(cell: HTMLElement, scrollWidth: number): string | null {
  Object.defineProperties(cell, {
    clientWidth: { value: 100, configurable: true },
    scrollWidth: { value: scrollWidth, configurable: true },
  })
  // Starts at the span, so the event must bubble to the document, where the listener looks for the
  // cell around its target.
  cell.firstElementChild!.dispatchEvent(new Event('pointerover', { bubbles: true }))
  return cell.getAttribute('title')
}

function cellWith(text: string, tag = 'td'): HTMLElement {
  const cell = document.createElement(tag)
  cell.className = 'ant-table-cell-ellipsis'
  cell.append(document.createElement('span'))
  cell.firstElementChild!.textContent = text
  document.body.append(cell)
  return cell
}

it('tells the whole text of a cell for as long as it is cut off', () => {
  const cell = cellWith(' 华东钢材 ')
  expect([hover(cell, 150), hover(cell, 100)]).toEqual(['华东钢材', null])
  expect(hover(cellWith('  '), 150)).toBeNull()
  expect(hover(cellWith('供应商', 'th'), 150)).toBeNull()
})

it('leaves the title that a page has given', () => {
  const cell = cellWith('华东钢材')
  cell.title = '自己的'
  expect([hover(cell, 150), hover(cell, 100)]).toEqual(['自己的', '自己的'])
})

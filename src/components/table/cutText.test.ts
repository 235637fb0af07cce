/*
 * Sends a mouseover to cells of set widths and reads the title that each is left with.
 */
import { expect, test } from 'vitest'
import { nameCutText } from './cutText'

function cellWith(text: string, title = '') {
  const cell = document.createElement('td')
  cell.className = 'ant-table-cell'
  cell.style.textOverflow = 'ellipsis'
  cell.title = title
  cell.textContent = text
  document.body.append(cell)
  cell.addEventListener('mouseover', nameCutText)
  return (scrollWidth: number) => {
    // Configurable, because a later call gives the same cell another width.
    Object.defineProperties(cell, {
      clientWidth: { value: 100, configurable: true },
      scrollWidth: { value: scrollWidth, configurable: true },
    })
    cell.dispatchEvent(new MouseEvent('mouseover'))
    return cell.title
  }
}

test('a cell tells its whole text for as long as it is cut off, unless the page has given it a title', () => {
  const [cut, titled] = [cellWith('华东钢材'), cellWith('华东钢材', '自己的')]
  // A content of 150 in a width of 100 is cut off; at 100 it fits, and the title goes again.
  expect([cut(150), cut(100), titled(150), titled(100)]).toEqual(['华东钢材', '', '自己的', '自己的'])
})

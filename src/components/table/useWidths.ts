import { useEventListener, useResizeObserver } from '@vueuse/core'
import { shallowRef, watch, type ShallowRef } from 'vue'
import type { ShownColumn, TableParts } from './tableParts'

interface Table {
  /** The frame in which the table scrolls. */
  scroller: Readonly<ShallowRef<HTMLElement | undefined>>
  body: Readonly<ShallowRef<HTMLElement | undefined>>
  columns: () => readonly ShownColumn[]
  rows: () => readonly object[]
  /** Whether rows come and go while one scrolls. */
  isLong: () => boolean
}

/** For less than a column, the others rather give way than that one scrolls. */
const LITTLE = 40

/** Has the browser share a table's width by what its columns hold. */
export function useWidths({ scroller, body, columns, rows, isLong }: Table): TableParts['held'] {
  const held = shallowRef<ReadonlyMap<string, number>>()
  let frameWidth = 0
  /** The sizes with which the last sharing ended: the browser tells of them, too. */
  let settled = ''

  const release = () => (held.value = undefined)

  /**
   * Every column is as wide as its contents, if there is room or the table has to scroll anyway. Between these, each keeps
   * that width or, where it is less, its declared one. Each try has the browser lay the whole table out.
   */
  function share(): void {
    const frame = scroller.value
    if (!frame?.clientWidth) return
    if (frame.clientWidth !== frameWidth) release()
    frameWidth = frame.clientWidth
    const sizeNow = () => [frameWidth, body.value?.offsetWidth, body.value?.offsetHeight].join()
    if (held.value || sizeNow() === settled) return
    const fits = (state: string) => {
      frame.dataset.columns = state
      return frame.scrollWidth <= frameWidth + 1
    }
    if (!fits('at-ease') && !narrow(frame, fits)) fits('at-ease')
    settled = sizeNow()
  }

  function narrow(frame: HTMLElement, fits: (state: string) => boolean): boolean {
    const isLittle = frame.scrollWidth - frameWidth < LITTLE
    const headings = [...frame.querySelectorAll<HTMLElement>(':scope > table > thead > tr > *')]
    const widths = headings.map(({ offsetWidth }) => offsetWidth)
    const declared = headings.map(({ style }) => parseFloat(style.getPropertyValue('--least')) || 0)
    const least = widths.reduce((sum, width, at) => sum + Math.min(width, declared[at]!), 0)
    if (least > frameWidth && !isLittle) return false
    headings.forEach(({ style }, at) => style.setProperty('--content', `${widths[at]}px`))
    return fits('as-declared') || (isLittle && fits('giving-way'))
  }

  function hold(): void {
    if (held.value || !isLong()) return
    const row = body.value?.querySelector<HTMLTableRowElement>(':scope > [data-row-key]')
    const cells = row?.offsetWidth ? [...row.cells].slice(-columns().length) : []
    if (cells.length) held.value = new Map(cells.map((cell, at) => [columns()[at]!.key, cell.offsetWidth]))
  }

  useResizeObserver([scroller, body] as never, share)
  useEventListener('scroll', hold, { capture: true, passive: true })
  watch([rows, columns], release)
  return held
}

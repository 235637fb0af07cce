import { h, type VNode, type VNodeChild } from 'vue'
import DictTag from '@/components/common/DictTag.vue'
import TextButton from '@/components/common/TextButton'
import ColleagueLink from '@/components/people/ColleagueLink.vue'
import type { TableColumn } from '@/composables/useTable'
import { hasRenderableContent, isDash, type CellsOf } from './cellSlot'
import { keepFigure, keepTextsWhole, keepWhole, printable } from './cellText'
import { RowActions } from './RowActions'
import type { ShownColumn, TableCell } from './tableParts'

/** The fields that hold a person's name, each with the field that holds the person's user id. */
const COLLEAGUE_NAME_COLUMNS: Readonly<Record<string, string>> = {
  createByName: 'createBy',
  approveByName: 'approveBy',
  confirmByName: 'confirmBy',
  receiveByName: 'receiveBy',
  ownerName: 'ownerId',
  managerName: 'managerId',
  assigneeName: 'assigneeId',
  startUserName: 'startUserId',
  reviewerName: 'reviewerId',
  userName: 'userId',
  operatorName: 'operatorId',
  employeeName: 'employeeUserId',
}

interface Settings {
  cells: CellsOf
  isFolded: () => boolean
  /** The rows that show a dash where they have no value; what a column's `render` leaves blank stays so. */
  marksEmpty: () => ((row: object) => boolean) | undefined
}

/** What a cell shows: what the page draws, else the value in its usual form, with the second line below. */
export function cellContent({ cells, isFolded, marksEmpty }: Settings) {
  return (cell: TableCell, { slotName, holdsActions }: ShownColumn): VNodeChild => {
    const { column, record } = cell
    const given = cells(slotName)?.(cell)
    const drawn = hasRenderableContent(given) ? keepTextsWhole(given as VNodeChild) : undefined
    const text = cell.text as VNodeChild
    const rendersItself = Boolean(column.render)
    const actions = holdsActions && (drawn ?? (rendersItself && text))
    if (hasRenderableContent(actions)) return h(RowActions, { buttons: actions })
    const isBlank = !rendersItself && !holdsActions && (text == null || text === '')
    // A phone has no room for what isn't there.
    if (isFolded() && isDash(drawn ?? text)) return ''
    const content =
      drawn ??
      (isBlank && !isFolded() && marksEmpty()?.(record) ? '-' : undefined) ??
      (column.open && !isBlank ? opener(column, cell) : undefined) ??
      (rendersItself ? undefined : (dictTag(column, text) ?? colleagueLink(column, record))) ??
      (column.align === 'right' ? keepFigure : keepWhole)(text)
    const below = column.below?.(record)
    return below ? [printable(content), h('div', { class: 'cell-below' }, [keepWhole(below)])] : content
  }
}

function dictTag({ dict }: TableColumn, value: unknown): VNode | undefined {
  return dict ? h(DictTag, { type: dict, value: value as string | number | null }) : undefined
}

function opener(column: TableColumn, { record, text }: TableCell): VNode {
  const shown = column.render ? text : (dictTag(column, text) ?? text)
  const { addressOf } = column.open as { addressOf?: (row: object) => string }
  const settings = { href: addressOf?.(record) ?? '', onClick: () => column.open!(record) }
  return h(TextButton, settings, () => keepWhole(printable(shown)))
}

function colleagueLink(column: TableColumn, row: object): VNode | undefined {
  const record = row as Record<string, unknown>
  const nameField = String(column.dataIndex)
  const userId = record[COLLEAGUE_NAME_COLUMNS[nameField] ?? ''] as string | number | null | undefined
  if (userId == null) return undefined
  return h(ColleagueLink, { userId, name: record[nameField] as string })
}

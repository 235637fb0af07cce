import { h, type Component, type VNodeChild } from 'vue'
import { useRouter, type LocationQueryRaw } from 'vue-router'
import TextButton from '@/components/common/TextButton'
import StatusSwitch from '@/components/form/StatusSwitch.vue'
import { useHasPage } from '@/composables/useHasPage'
import type { TableColumn } from '@/composables/useTable'
import { useUserStore } from '@/stores/user'
import { STATUS_ENABLED } from '@/utils/constants'
import { translate } from '@/utils/i18n'
import { showOwnChange } from '@/utils/stored'

/** The right that is needed, or several of which one is enough. */
type Permission = string | string[]

export interface RowAction<Row> {
  text: string
  icon?: Component
  /** Shows when the pointer rests on the button. */
  tip?: string
  /** Null where everybody who sees the row may do it. */
  perm: Permission | null
  /** Another page that it leads to; who doesn't have that gets no button. */
  page?: string
  /** The rows that have this button. */
  when?: (row: Row) => unknown
  /** The rows whose button shows but can't be used. */
  disabled?: (row: Row) => boolean
  danger?: boolean
  run: (row: Row) => unknown
}

interface SwitchedRow {
  id: number | string
  status?: number | null
  name?: string | null
}

/** The switch that enables and disables a row; without the right it only shows the status. */
export function statusColumn<Row extends SwitchedRow>(settings: {
  update: (id: Row['id'], status: number) => Promise<unknown>
  perm: Permission
  /** What the question calls the row; by default its `name`. */
  name?: (row: Row) => string
  /** What to know before a row is switched off. */
  caution?: (row: Row) => VNodeChild
}): TableColumn<Row> {
  const { hasPerm } = useUserStore()
  const { update, perm, name, caution } = settings
  return {
    title: translate('common.field.status'),
    dataIndex: 'status',
    width: 100,
    render: (_, row) =>
      h(StatusSwitch, {
        value: row.status,
        name: name?.(row) ?? row.name ?? '',
        caution: caution && (() => caution(row)),
        disabled: !hasPerm(perm),
        api: (status: number) => update(row.id, status),
        onChanged: (status: number) => showOwnChange<SwitchedRow>(row, { status }),
      }),
    exportValue: ({ status }) =>
      translate(status === STATUS_ENABLED ? 'common.status.enabled' : 'common.status.disabled'),
  }
}

/** The rows' buttons. Who may use none of them doesn't get the column. */
export function actionColumn<Row extends object>(actions: RowAction<Row>[]): TableColumn<Row> {
  const { hasPerm } = useUserStore()
  const allowed = actions.filter(
    ({ perm, page }) => (!perm || hasPerm(perm)) && (!page || useHasPage()(page)),
  )
  return {
    title: translate('common.action.operation'),
    key: 'action',
    fixed: 'right',
    hidden: !allowed.length,
    width: leastWidth(allowed.filter(({ when }) => !when)),
    render: (_, row) =>
      allowed.map(
        ({ text, icon, tip, when, disabled, danger, run }, key) =>
          (!when || Boolean(when(row))) &&
          h(
            TextButton,
            { key, danger, title: tip, disabled: disabled?.(row), onClick: () => run(row) },
            () => (icon ? [h(icon, { 'aria-hidden': true }), ' ', text] : text),
          ),
      ),
  }
}

type Run<Row> = RowAction<Row>['run']
type When<Row> = RowAction<Row>['when']

export function viewAction<Row>(run: Run<Row>, when?: When<Row>): RowAction<Row> {
  return { text: translate('common.action.view'), perm: null, run, when }
}

export function editAction<Row>(perm: Permission, run: Run<Row>, when?: When<Row>): RowAction<Row> {
  return { text: translate('common.action.edit'), perm, run, when }
}

export function deleteAction<Row>(perm: Permission, run: Run<Row>, when?: When<Row>): RowAction<Row> {
  return { text: translate('common.action.delete'), perm, run, when, danger: true }
}

/** Leads from the row to another page. */
export function pageAction<Row>(
  path: string,
  query: (row: Row) => LocationQueryRaw,
  action: Omit<RowAction<Row>, 'page' | 'run'>,
): RowAction<Row> {
  const router = useRouter()
  return { ...action, page: path, run: (row) => router.push({ path, query: query(row) }) }
}

/** Near what the buttons will need, so that the column hardly moves when the table has measured them. */
function leastWidth(actions: { text: string }[]): number {
  const letters = actions.flatMap(({ text }) => [...text])
  const textWidth = letters.reduce((sum, letter) => sum + (letter > '\u2e7f' ? 14 : 7), 0)
  return Math.max(96, textWidth + 14 * actions.length + 18)
}

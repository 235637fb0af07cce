import { shallowReactive } from 'vue'
import { recordRef } from '@/utils/stored'

export interface RowDialog<Row extends object> {
  open: boolean
  /** As it is stored now. It stays while the dialog closes, so that its content doesn't vanish first. */
  readonly row?: Row
  show: (row: Row) => void
}

/** A dialog about one row of a list. */
export function useRowDialog<Row extends object>(): RowDialog<Row> {
  const shown = recordRef<Row>()
  const dialog: RowDialog<Row> = shallowReactive({
    open: false,
    get row() {
      return shown.value
    },
    show(row) {
      shown.value = row
      dialog.open = true
    },
  })
  return dialog
}

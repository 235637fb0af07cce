import { shallowReactive } from 'vue'

export interface RowDialog<Row extends object> {
  open: boolean
  /** Stays while the dialog closes, so that its content doesn't vanish first. */
  row?: Row
  show: (row: Row) => void
}

/** A dialog about one row of a list. */
export function useRowDialog<Row extends object>(): RowDialog<Row> {
  const dialog: RowDialog<Row> = shallowReactive({
    open: false,
    show: (row) => Object.assign(dialog, { open: true, row }),
  })
  return dialog
}

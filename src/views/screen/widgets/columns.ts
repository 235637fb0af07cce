import { translate } from '@/utils/i18n'

export interface ScrollColumn<Row> {
  key: string
  title?: string
  /** A grid track; by default one share. */
  width?: string
  align?: 'left' | 'right' | 'center'
  /** By default the row's field of this key. */
  text?: (row: Row) => string | undefined
  /** A colour class of `screen.css`. */
  tone?: (row: Row) => string | false | undefined
  tag?: boolean
}

/** Makes the columns of one list; a field that is empty shows as a dash. */
export const columnsOf =
  <Row extends object>() =>
  (key: string, titleKey: string, width = '1fr', more?: Partial<ScrollColumn<Row>>): ScrollColumn<Row> => ({
    key,
    title: titleKey && translate(titleKey),
    width,
    text: (row) => String(row[key as keyof Row] || '-'),
    ...(more?.tag && { align: 'center' }),
    ...more,
  })

/** A row of one of the lists in a screen's record. */
export type RowOf<List extends unknown[] | null | undefined> = NonNullable<List>[number]

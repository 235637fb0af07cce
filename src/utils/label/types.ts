/*
 * Describes the kinds of label: which fields each can show, what its code says and a sample
 * record. `labelType` builds the entries from short arguments, and `LABEL_TYPE_MAP` offers the
 * same objects by key. Names, field labels and samples are getters, so they are translated at each
 * reading and not once when the module loads; copying a field with a spread fixes its label at
 * that moment.
 */
import { translate } from '../i18n'

export type LabelTypeKey = 'label.material' | 'label.location' | 'label.box'
export type LabelCodeType = 'CODE128' | 'QR'

/** What one label shows, by field. */
export type LabelRecord = Partial<Record<string, unknown>>

export interface LabelType {
  key: LabelTypeKey
  readonly name: string
  codeType: LabelCodeType
  fields: readonly { key: string; readonly label: string }[]
  /** What the record's code says. */
  content: (record: LabelRecord) => unknown
  /** Stands in for a real record while a style is being designed. */
  readonly sample: LabelRecord
}

function labelType(
  name: 'material' | 'location' | 'box',
  codeType: LabelCodeType,
  fields: string,
  content: LabelType['content'],
  sample: (text: (key: string) => string) => LabelRecord,
): LabelType {
  const text = (key: string) => translate(`wms.label.${name}.${key}`)
  return {
    key: `label.${name}`,
    get name() {
      return text('name')
    },
    codeType,
    fields: fields.split(' ').map((key) => ({
      key,
      // The key `boxNo` of the box label reads `wms.label.box.fieldBoxNo`.
      get label() {
        return text(`field${key[0]!.toUpperCase()}${key.slice(1)}`)
      },
    })),
    content,
    get sample() {
      return sample(text)
    },
  }
}

/**
 * The order of the field keys is the default order of the lines. `barcode` goes into the
 * material's code without being a field, so it never gets a line.
 */
export const LABEL_TYPES: readonly LabelType[] = [
  labelType(
    'material',
    'CODE128',
    'name code spec unit',
    ({ barcode, code }) => barcode || code,
    (text) => ({
      code: 'IPC-3000',
      name: text('sampleName'),
      spec: 'i5-1235U/16G/512G',
      unit: text('sampleUnit'),
      barcode: '6970000000017',
    }),
  ),
  labelType(
    'location',
    'QR',
    'code name zone warehouse',
    ({ code }) => code,
    (text) => ({
      code: 'A-01-02',
      name: text('sampleName'),
      zone: text('sampleZone'),
      warehouse: text('sampleWarehouse'),
    }),
  ),
  labelType(
    'box',
    'CODE128',
    'boxNo customer deliveryNo seq contents weight',
    ({ boxNo }) => boxNo,
    (text) => ({
      boxNo: 'FH202610150001-01',
      customer: text('sampleCustomer'),
      deliveryNo: 'FH202610150001',
      seq: '1 / 3',
      contents: text('sampleContents'),
      weight: '12.5 kg',
    }),
  ),
]

export const LABEL_TYPE_MAP = Object.fromEntries(LABEL_TYPES.map((type) => [type.key, type])) as Record<
  LabelTypeKey,
  LabelType
>

/**
 * Own keys only, so that inherited names such as `toString` don't pass as label types.
 */
export const isLabelType = (key: string): key is LabelTypeKey => Object.hasOwn(LABEL_TYPE_MAP, key)

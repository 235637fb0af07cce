import { LABEL_TYPE_MAP, type LabelCodeType, type LabelTypeKey } from './types'

/** What administrators have saved for a label type. */
export interface LabelSettings {
  /** Millimetres, like the height. */
  width?: number | null
  height?: number | null
  codeType?: LabelCodeType | null
  /** Whether the code's content stands below it. */
  showText?: boolean | null
  /** Points. */
  fontSize?: number | null
  /** In their order on the label. */
  fields?: { key: string; alias?: string | null; hidden?: boolean | null }[] | null
}

export interface LabelField {
  key: string
  label: string
  /** Stands before the value. */
  alias: string
  hidden: boolean
}

export interface LabelLayout {
  width: number
  height: number
  codeType: LabelCodeType
  showText: boolean
  fontSize: number
  fields: LabelField[]
}

export function resolveLabelLayout(key: LabelTypeKey, saved: LabelSettings = {}): LabelLayout {
  const type = LABEL_TYPE_MAP[key]
  const chosen = (saved.fields ?? []).flatMap((entry) => {
    const field = type.fields.find((each) => each.key === entry.key)
    return field ? { ...field, alias: entry.alias || '', hidden: Boolean(entry.hidden) } : []
  })
  const others = type.fields
    .filter((field) => !chosen.some((each) => each.key === field.key))
    .map((field) => ({ ...field, alias: '', hidden: false }))
  return {
    width: Number(saved.width) || 60,
    height: Number(saved.height) || 40,
    codeType: saved.codeType || type.codeType,
    showText: saved.showText !== false,
    fontSize: Number(saved.fontSize) || 9,
    fields: [...chosen, ...others],
  }
}

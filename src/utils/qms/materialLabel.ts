import { joinWords } from '@/utils/format'

/** The code and name of the material that a record refers to. */
export const materialLabel = (record: {
  materialCode?: string | null
  materialName?: string | null
}): string => joinWords(record.materialCode, record.materialName)

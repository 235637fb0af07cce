/** The code and name of the material that a record refers to. */
export const materialLabel = (record: {
  materialCode?: string | null
  materialName?: string | null
}): string => [record.materialCode, record.materialName].filter(Boolean).join(' ')

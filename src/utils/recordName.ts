/** What the record is called itself, else what it is about. */
const NAMES = [/(No|^code|^name|^title)$/, /(Code|Name|Title)$/]

/** For a message about any kind of record. */
export const nameOf = (record: object) =>
  NAMES.flatMap((name) => Object.entries(record).filter(([field, value]) => name.test(field) && value)).at(
    0,
  )?.[1] as string | undefined

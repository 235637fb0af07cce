/** What the record is called itself, else what or whom it is about, which isn't who wrote it; a department only names its own. */
const NAMES = [
  /(No|^code|^name|^nickname|^title)$/,
  /^(?!\w*(By|[dD]ept)Name$)\w*(Code|Name|Title)$/,
  /[dD]eptName$/,
]

/** For a message about any kind of record. */
export const nameOf = (record: object) =>
  NAMES.flatMap((name) => Object.entries(record).filter(([field, value]) => name.test(field) && value)).at(
    0,
  )?.[1] as string | undefined

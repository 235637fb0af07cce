const DIRECTION_MARKS = /[\u202a-\u202e\u2066-\u2069]/g

/** A file's name as people read it: a mark that turns the direction makes "invoice…fdp.exe" look like "invoiceexe.pdf". */
export const shownFileName = (name: string | null | undefined): string =>
  (name ?? '').replace(DIRECTION_MARKS, '')

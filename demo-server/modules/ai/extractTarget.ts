import type { Text } from '../../answers.ts'
import type { Database } from '../../state.ts'

export interface Reading {
  db: Database
  text: string
  warn: (field: string, zh: string, en: string) => void
}

/** A form that the stand-in can fill. */
export interface ExtractTarget {
  key: string
  label: Text
  form: string
  route: string
  /** Whoever may not add such a record isn't offered it. */
  perm: string
  /** Words that speak for a document of this kind. */
  signs: RegExp
  read: (reading: Reading) => { extracted: Record<string, unknown>; data: Record<string, unknown> }
}

/*
 * Declares the table that keeps files whole, bytes beside name and type.
 */
import { defineTable, type Row } from './state.ts'

export interface StoredFile extends Row {
  name: string
  type: string
  data: Buffer
}

export const files = defineTable<StoredFile>()

/*
 * Writes the declarations of all template components into the client's sources.
 */
import { writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { componentTypes } from './components.ts'

writeFileSync(resolve(import.meta.dirname, '../src/components.gen.d.ts'), componentTypes())

/*
 * Starts the demo server; a taken port stops it before any build.
 */
import { buildWhenNeeded } from './build.ts'
import { refuseTakenPort } from './port.ts'

await refuseTakenPort()
await buildWhenNeeded()
await import('../demo-server/main.ts')

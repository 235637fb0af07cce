import { buildWhenNeeded } from './build.ts'

buildWhenNeeded()
await import('../demo-server/main.ts')

// Starts the demo server for people: `npm start`. Settings come from the environment:
//   PORT (4173), HOST (localhost only), DEMO_PASSWORD, and API_URL, the address that `/api` of a real server has.
import { existsSync } from 'node:fs'
import { precompress } from './precompress.ts'
import { BUILT_CLIENT, createServer } from './server.ts'
import { demoAccounts, demoPassword } from './settings.ts'

const { PORT = '4173', HOST, API_URL } = process.env
if (existsSync(BUILT_CLIENT)) await precompress(BUILT_CLIENT)
else console.warn('The client is not built yet (npm run build): serving the interfaces only.')

const server = await createServer({
  port: Number(PORT),
  host: HOST,
  apiUrl: API_URL,
})
console.log(`\n  Tavora  ${server.url}\n`)
if (API_URL) console.log(`  /api is sent to ${API_URL}`)
else {
  for (const { username, label } of demoAccounts) {
    console.log(`  ${username.padEnd(10)} ${demoPassword}   ${label.join(' ')}`)
  }
}
console.log()

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void server.close().then(() => process.exit(0)))
}

// Starts the demo server for people: `npm start`. Settings come from the environment:
//   PORT (4173), HOST (localhost only), DEMO_PASSWORD, and API_URL, the address that `/api` of a real server has.
import { createServer } from './server.ts'
import { welcome } from './welcome.ts'

const { PORT = '4173', HOST, API_URL } = process.env

const server = await createServer({
  port: Number(PORT),
  host: HOST,
  apiUrl: API_URL,
})
welcome(server.url, API_URL)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void server.close().then(() => process.exit(0)))
}

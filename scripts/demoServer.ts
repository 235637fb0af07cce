// The demo server of `npm run dev`: `dev.ts` starts it afresh with every change and hands on who is signed in.
import { sessions, type Session } from '../demo-server/access.ts'
import { createServer } from '../demo-server/server.ts'

process.on('disconnect', () => process.exit())
const [port, signedIn] = process.argv.slice(2).map((value) => JSON.parse(value)) as [number, Session[]]

const { db } = await createServer({ dist: null, port, apiUrl: process.env.API_URL })
for (const session of signedIn) db(sessions).set(session.token, session)

process.on('message', () => process.send!([...db(sessions).values()]))
process.send!('ready')

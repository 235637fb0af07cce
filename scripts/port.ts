import { once } from 'node:events'
import { connect, createServer, type AddressInfo } from 'node:net'

/** The port of the page's address. */
export const PORT = Number(process.env.PORT ?? 4173)

/** Ends the program with a hint when somebody else answers at the page's address. */
export async function refuseTakenPort(): Promise<void> {
  const caller = connect({ port: PORT, host: 'localhost' })
  const isTaken = await once(caller, 'connect').then(
    () => true,
    () => false,
  )
  caller.destroy()
  if (!isTaken) return
  console.error(`Port ${PORT} is taken: end the program that uses it, or set PORT to another one.`)
  process.exit(1)
}

export async function freePort(): Promise<number> {
  const probe = createServer().listen(0, 'localhost')
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  probe.close()
  return port
}

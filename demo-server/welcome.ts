import { demoAccounts, demoPassword } from './settings.ts'

/** Tells in the terminal where the client is and who can sign in. */
export function welcome(address: string, apiUrl?: string): void {
  console.log(`\n  Tavora  ${address}\n`)
  if (apiUrl) console.log(`  /api is sent to ${apiUrl}`)
  else {
    for (const { username, label } of demoAccounts) {
      console.log(`  ${username.padEnd(10)} ${demoPassword}   ${label.join(' ')}`)
    }
  }
  console.log()
}

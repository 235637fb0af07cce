/*
 * Turns stored sessions into the list of who is online, and an address and user agent into
 * readable client details. Sessions are known outside by a shortened hash of their token, which
 * endSession matches again to end one.
 */
import { createHash } from 'node:crypto'
import type { OnlineSession } from '../../../src/api/monitor/online.ts'
import { sessions, users } from '../../access.ts'
import type { Database } from '../../state.ts'

const INTRANET = /^(::1$|(::ffff:)?(127|10|192\.168|172\.(1[6-9]|2\d|3[01]))\.)/

/** Each browser also claims to be those that follow it here. */
const BROWSERS = {
  Edge: /Edg\/(\d+)/,
  Firefox: /Firefox\/(\d+)/,
  Chrome: /Chrome\/(\d+)/,
  Safari: /Version\/(\d+)/,
}
/**
 * Order matters here as well: Android agents also mention Linux, and iPhone agents mention Mac OS.
 */
const SYSTEMS = {
  Windows: /Windows/,
  Android: /Android/,
  iOS: /iPhone|iPad/,
  macOS: /Mac OS/,
  Linux: /Linux/,
}

export const placeOf = (ip: string): string => (INTRANET.test(ip) ? '内网IP' : '')

export function describeClient(ip: string, agent = '') {
  const browser = Object.entries(BROWSERS).find(([, mark]) => mark.test(agent))
  return {
    ip,
    location: placeOf(ip),
    browser: browser ? `${browser[0]} ${browser[1].exec(agent)![1]}` : '未知',
    os: Object.entries(SYSTEMS).find(([, mark]) => mark.test(agent))?.[0] ?? '未知',
  }
}

/** The token itself would let whoever reads it act as the session's user. */
const idOf = (token: string) => createHash('sha256').update(token).digest('hex').slice(0, 24)

/**
 * Latest first; a session whose user no longer exists is dropped.
 */
export const onlineSessions = (db: Database): OnlineSession[] =>
  [...db(sessions).values()].toReversed().flatMap(({ token, userId, ip, agent, loginTime }) => {
    const user = db(users).find(userId)
    return user
      ? { tokenId: idOf(token), userId, username: user.username, ...describeClient(ip, agent), loginTime }
      : []
  })

/** Answers whether there was such a session. */
export function endSession(db: Database, tokenId: string): boolean {
  // A hash cannot be turned back, so each token is hashed until one matches.
  const token = [...db(sessions).keys()].find((each) => idOf(each) === tokenId)
  return token !== undefined && db(sessions).delete(token)
}

// The stand-in needs no cache. It shows its sessions, and the latest of the answers that a server would keep.
import type { CacheInfo, CacheName, CacheValue } from '../../../src/api/monitor/cache.ts'
import { Refusal, type Text } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { requestServed } from '../../served.ts'
import { defineState, type Database } from '../../state.ts'
import { endSession, onlineSessions } from './clients.ts'
import { withoutSecrets } from './secrets.ts'

/**
 * What follows this prefix in a key is the tokenId from clients.ts, which evict cuts off again to
 * end the session.
 */
const SESSIONS = 'login:session:'
const LIFE_MS = 30 * 60_000

/**
 * An entry with path and keyOf is filled by the listener below. The path must equal the route's
 * pattern, ':type' included, not the address requested. Sessions have neither, because entriesOf
 * reads them live.
 */
const CACHES: { prefix: string; name: Text; remark: Text; path?: string; keyOf?: (call: Call) => string }[] =
  [
    {
      prefix: SESSIONS,
      name: ['登录会话', 'Sessions'],
      remark: ['删除后该用户需重新登录', 'Deleting one signs its user out'],
    },
    {
      prefix: 'user:info:',
      name: ['用户权限', 'Permissions'],
      remark: ['每个用户的角色和权限', 'The roles and permissions of each user'],
      path: '/auth/info',
      keyOf: ({ user }) => user.username,
    },
    {
      prefix: 'sys:dict:',
      name: ['数据字典', 'Dictionaries'],
      remark: ['最近读取的字典项', 'The items of recently read dictionaries'],
      path: '/system/dict/data/type/:type',
      keyOf: ({ params }) => params.type!,
    },
  ]

/**
 * Keyed by the full key, prefix included. An entry past its time stays here until it is replaced
 * or deleted; entriesOf merely leaves it out.
 */
const answers = defineState(() => new Map<string, { value: string; until: number }>(), { lasting: true })

/**
 * Joins live sessions and kept answers into one list. Sessions have no time limit here, hence a
 * ttl of -1. For answers the ttl is rounded down to whole seconds: 90.5 seconds left gives 90, and
 * less than one second gives 0, which counts as expired.
 */
function entriesOf(db: Database, prefix = ''): CacheValue[] {
  const all = [
    ...onlineSessions(db).map(({ tokenId, ...session }) => ({
      key: SESSIONS + tokenId,
      ttl: -1,
      value: JSON.stringify(session),
    })),
    ...[...db(answers)]
      .map(([key, { value, until }]) => ({ key, value, ttl: Math.floor((until - Date.now()) / 1000) }))
      .filter(({ ttl }) => ttl > 0),
  ]
  return all.filter(({ key }) => key.startsWith(prefix))
}

/**
 * Deleting a session key signs that user out; deleting any other key only drops the kept answer.
 * An unknown key changes nothing.
 */
function evict(db: Database, key: string): void {
  if (key.startsWith(SESSIONS)) endSession(db, key.slice(SESSIONS.length))
  else db(answers).delete(key)
}

export default defineModule({
  name: 'monitor',
  menus: {
    '/monitor': [
      {
        id: 2005,
        name: ['缓存监控', 'Cache Monitor'],
        path: 'cache',
        component: 'monitor/cache/index',
        icon: 'DatabaseOutlined',
        perms: 'monitor:cache:list',
        buttons: { 'monitor:cache:remove': ['清理缓存', 'Clear caches'] },
      },
    ],
  },

  listeners: [
    requestServed.listen(({ db }, { call, path, answer, error }) => {
      const cache = CACHES.find((each) => each.path === path)
      // Failed requests are not kept, so an error never replaces the last good answer. A new
      // answer under the same key replaces the old one and starts the 30 minutes again.
      if (!cache?.keyOf || error) return
      db(answers).set(cache.prefix + cache.keyOf(call), {
        value: withoutSecrets(answer),
        until: Date.now() + LIFE_MS,
      })
    }),
  ],

  routes({ db, get, del }) {
    const [reading, removing] = [{ perm: 'monitor:cache:list' }, { perm: 'monitor:cache:remove' }]

    get<CacheInfo>('/monitor/cache', () => ({ type: 'memory' }), reading)
    get<CacheName[]>(
      '/monitor/cache/names',
      ({ say }) =>
        CACHES.map(({ prefix, name, remark }) => ({
          prefix,
          name: say(...name),
          remark: say(...remark),
          count: entriesOf(db, prefix).length,
        })),
      reading,
    )
    get<string[]>(
      '/monitor/cache/keys',
      ({ query }) =>
        entriesOf(db, query.prefix)
          .map(({ key }) => key)
          .toSorted(),
      reading,
    )
    get<CacheValue>(
      '/monitor/cache/value',
      ({ query }) => {
        // Searched among the current entries, so an expired answer is refused just like one that
        // never existed.
        const entry = entriesOf(db).find(({ key }) => key === query.key)
        if (!entry) throw new Refusal('缓存不存在或已过期', 'The entry is gone or has expired')
        return entry
      },
      reading,
    )
    del(
      '/monitor/cache/names',
      ({ query }) => {
        // Only a complete, known prefix is accepted. A shorter one would still match in entriesOf:
        // 'login:' would sign every user out.
        if (!CACHES.some(({ prefix }) => prefix === query.prefix))
          throw new Refusal('没有这个缓存', 'There is no such cache')
        // entriesOf has built its list before the first deletion, so evicting does not disturb the
        // loop.
        for (const { key } of entriesOf(db, query.prefix)) evict(db, key)
      },
      removing,
    )
    del('/monitor/cache/keys', ({ query }) => evict(db, query.key ?? ''), removing)
  },
})

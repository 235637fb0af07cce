/*
 * Lists who is signed in and lets an administrator end one session. Both routes work on the
 * sessions that clients.ts keeps, and each asks for its own permission, so being able to read the
 * list does not allow ending a session.
 */
import type { OnlineSession } from '../../../src/api/monitor/online.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import { isFound } from '../../search.ts'
import { endSession, onlineSessions } from './clients.ts'

export default defineModule({
  name: 'monitor',
  menus: {
    '/monitor': [
      {
        id: 2001,
        name: ['在线用户', 'Online Users'],
        path: 'online',
        component: 'monitor/online/index',
        icon: 'TeamOutlined',
        perms: 'monitor:online:list',
        buttons: { 'monitor:online:kick': ['强制下线', 'Force sign-outs'] },
      },
    ],
  },

  routes({ db, get, del }) {
    get<OnlineSession[]>(
      '/monitor/online',
      ({ query }) => onlineSessions(db).filter(({ username }) => isFound(query.username, username)),
      { perm: 'monitor:online:list' },
    )
    del(
      '/monitor/online/:session',
      ({ params }) => {
        // A falsy answer from endSession becomes a refusal, so the caller learns that nothing was
        // ended.
        if (!endSession(db, params.session!))
          throw new Refusal('该会话已经下线', 'That session has already ended')
      },
      { perm: 'monitor:online:kick' },
    )
  },
})

/*
 * Offers the people one can chat with and opens chat sessions for signed-in users with a
 * department. Both routes work on the one chat service kept in state, and a session stays tied to
 * the token it was opened with.
 */
import type { ChatSessionGrant } from '../../../src/api/system/chat.ts'
import { tokenOf, signedInUser, users } from '../../access.ts'
import { Forbidden } from '../../answers.ts'
import { chatService } from '../../chat/index.ts'
import { defineModule } from '../../module.ts'
import { defineState } from '../../state.ts'

export const CHAT_PREFIX = '/im'
export const chat = defineState(() => chatService(), { lasting: true })

/** Whether the client may show the chat at all. */
export const chatOffer = defineState(() => ({ open: true }))

export default defineModule({
  name: 'system',

  routes({ db, get, post }) {
    get('/system/chat/contacts', () => {
      // Ids are compared as strings on both sides, so a number and its text form match.
      const closed = new Set(db(users).rows.flatMap(({ id, status }) => (status === 1 ? [] : String(id))))
      return db(chat)
        .listContacts()
        .filter(({ erpUserId }) => !closed.has(String(erpUserId)))
    })

    post<ChatSessionGrant>('/system/chat/session', ({ user, request }) => {
      if (user.deptId === null) throw new Forbidden()
      // The page's own address: a development server may stand in between.
      const origin = request.headers.origin ?? `${request.protocol}://${request.host}`
      // The callback looks this token up again whenever it runs, so it answers false once the
      // sign-in is gone.
      const token = tokenOf(request)
      return db(chat).createSession(user.id, `${origin}${CHAT_PREFIX}`, user, () =>
        Boolean(signedInUser(db, token)),
      )
    })
  },
})

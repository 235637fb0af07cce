// The sign-ins of suppliers' and dealers' own people: ordinary users who are tied to their partner.
import type { PartnerKind } from '../../../src/api/scm/partner.ts'
import type { PortalAccount, PortalAccountPayload } from '../../../src/api/scm/portalAccount.ts'
import { roles, signOut, users, type User } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule, type Api, type Call } from '../../module.ts'
import { setPassword } from '../../passwords.ts'
import type { Database } from '../../state.ts'
import { customers, suppliers } from './partners.ts'

/**
 * The kind picks the field, `supplierId` or `customerId`, so a user tied to supplier 3 isn't found
 * for customer 3.
 */
export const portalUsersOf = (db: Database, kind: PartnerKind, partnerId: number): User[] =>
  db(users).rows.filter((user) => user[`${kind}Id`] === partnerId)

/**
 * Refuses before anything is stored: first a customer who isn't a dealer, then missing names, then
 * a name in use.
 */
function openAccount(db: Database, kind: PartnerKind, partnerId: number, input: PortalAccountPayload): void {
  const partner = kind === 'supplier' ? db(suppliers).get(partnerId) : db(customers).get(partnerId)
  // Suppliers have no channel and pass this test.
  if ('channel' in partner && partner.channel !== 'DEALER') {
    throw new Refusal('只有经销商可以开通门户账号', 'Only dealers can have portal accounts')
  }
  const [username, nickname] = [input.username?.trim(), input.nickname?.trim()]
  if (!username || !nickname) throw new Refusal('请填写用户名和联系人', 'Enter the username and the contact')
  // People sign in with their phone number, too.
  if (db(users).rows.some((user) => user.username === username || user.phone === username)) {
    // A username equal to someone's phone number would make a sign-in ambiguous, so it counts as
    // taken.
    throw new Refusal('用户名已存在', 'The username already exists')
  }
  // The role is called dealer, although the kind is customer.
  const role = kind === 'supplier' ? 'supplier' : 'dealer'
  // The user is tied to one partner, and the other id stays null. That tie is what portalUsersOf
  // finds the account by later.
  const { id } = db(users).insert({
    username,
    nickname,
    avatar: null,
    phone: input.phone || null,
    email: null,
    deptId: null,
    status: 1,
    roleIds: db(roles).rows.flatMap(({ id: roleId, code }) => (code === role ? roleId : [])),
    supplierId: kind === 'supplier' ? partnerId : null,
    customerId: kind === 'customer' ? partnerId : null,
    tenantId: 1,
    createTime: now(),
  })
  // Comes after the insert because the password is set by the new user's id.
  setPassword(db, id, input.password ?? '')
}

function serveAccounts({ db, get, post, put }: Api, kind: PartnerKind): void {
  const path = `/scm/${kind}/:id/portal-accounts`
  const right = { perm: `scm:${kind}:portal` }

  /** Only the partner's own: this right must not reach the company's accounts. */
  function accountOf({ id, params }: Pick<Call, 'id' | 'params'>): User {
    // Searches the partner's own accounts rather than all users, so both ids in the path must fit
    // together.
    const account = portalUsersOf(db, kind, id).find((user) => user.id === Number(params.userId))
    if (!account) throw new NotFound()
    return account
  }

  get<PortalAccount[]>(
    path,
    ({ id }) =>
      portalUsersOf(db, kind, id).map(({ id: userId, username, nickname, phone, status }) => {
        // Picks the fields to send, so the user's roles and ties stay on the server.
        return { userId, username, nickname, phone, status }
      }),
    right,
  )
  post<void, PortalAccountPayload>(path, ({ id, body }) => openAccount(db, kind, id, body), right)
  put<void, { status: number }>(
    `${path}/:userId/status`,
    (call) => {
      const account = accountOf(call)
      // Any value other than 1 switches the account off.
      account.status = call.body.status === 1 ? 1 : 0
      // Switching off also ends the sign-in, which would otherwise outlast the change.
      if (!account.status) signOut(db, account)
    },
    right,
  )
  put<void, { password?: string }>(
    `${path}/:userId/password`,
    (call) => {
      const account = accountOf(call)
      setPassword(db, account.id, call.body.password ?? '')
      // Whoever was signed in with the old password has to sign in again.
      signOut(db, account)
    },
    right,
  )
}

export default defineModule({
  name: 'scm',
  // The two kinds have separate paths and separate rights, so managing suppliers' accounts doesn't
  // open those of dealers.
  routes(api) {
    serveAccounts(api, 'supplier')
    serveAccounts(api, 'customer')
  },
})

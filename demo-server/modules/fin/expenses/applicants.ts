// Claims and loans belong to those who ask for them; whoever pays them may act for everybody.
import { PERM_ALL, permsOf, users, type Actor } from '../../../access.ts'
import { Forbidden, Refusal } from '../../../answers.ts'
import type { Call } from '../../../module.ts'

type Kind = 'claim' | 'loan'
type Caller = Pick<Call, 'user' | 'can'>

/**
 * A null person stands for the caller, and a null department for that person's own; applicantOf
 * fills both in.
 */
interface Applicant {
  userId: number | null
  deptId: number | null
}

/**
 * Holding any one of these is enough to read everybody's records.
 */
const READ_ALL = [PERM_ALL, 'fin:claim:pay', 'fin:loan:pay', 'fin:analysis:list']

/**
 * Checks the permissions once and returns a test to run on each row.
 */
export function ofApplicant({ db, user }: Actor) {
  const readsAll = permsOf(db, user).some((perm) => READ_ALL.includes(perm))
  return ({ userId }: { userId: number }): boolean => readsAll || userId === user.id
}

export function ownDraft<T extends { userId: number; status: string }>(
  call: Caller,
  kind: Kind,
  record: T,
): T {
  // Ownership is checked before status, so a stranger gets Forbidden and learns nothing of the
  // record's state.
  if (record.userId !== call.user.id && !call.can(`fin:${kind}:pay`)) throw new Forbidden()
  expectStatus(record, 'DRAFT')
  return record
}

/** The request's body, without the person and department that its sender may not choose. */
export const asAllowed = <Body extends Applicant>({ can, body }: Call<Body>, kind: Kind): Body =>
  can(`fin:${kind}:pay`) ? body : { ...body, userId: null, deptId: null }

export function applicantOf({ db, user }: Actor, { userId, deptId }: Applicant) {
  const person = userId ? db(users).get(userId) : user
  return { userId: person.id, deptId: deptId ?? person.deptId }
}

interface Numbered {
  status: string
  claimNo?: string
  loanNo?: string | null
}

export function expectStatus({ status, claimNo, loanNo }: Numbered, wanted: string): void {
  // Claims carry one number and loans the other, so the message names whichever is present.
  const no = claimNo ?? loanNo
  if (status !== wanted)
    throw new Refusal(`${no} 的当前状态不能执行此操作`, `The status of ${no} does not allow this`)
}

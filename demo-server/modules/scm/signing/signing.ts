// The company signs a copy of the contract as it stands; links show that copy, whatever changes afterwards.
import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type {
  CompanySignature,
  ContractKind,
  PartySignature,
  PublicContractView,
  SigningLink,
  SigningRecord,
} from '../../../../src/api/scm/contractSigning.ts'
import { actor } from '../../../access.ts'
import { FileAnswer, NotFound, Refusal } from '../../../answers.ts'
import { addDays, day, now } from '../../../clock.ts'
import { seenBy } from '../../../dataScope.ts'
import { notify } from '../../../messages.ts'
import { defineModule, type Api, type Call } from '../../../module.ts'
import { defineTable, type Database } from '../../../state.ts'
import { joinEarlierOrders, salesContracts } from '../../crm/contractBook.ts'
import { standIn } from '../../workflow/approvers.ts'
import { expectStatus, purchaseContracts } from '../contracts.ts'
import { KINDS, paperOf, type Contract } from './kinds.ts'
import { renderContract, type Paper, type Signature } from './pdf.ts'
import { checkSignaturePicture } from './picture.ts'

/**
 * One invitation to the other party. EXPIRED cannot be stored here, since `statusOf` works it out
 * from the time.
 */
interface StoredLink {
  id: number
  kind: ContractKind
  contractId: number
  /** The token itself is only in the link. */
  tokenDigest: string
  status: Exclude<SigningRecord['status'], 'EXPIRED'>
  expiresTime: string
  /**
   * The copy that the link shows and that gets signed; it is not built again from the contract.
   */
  paper: Paper
}

export const signingLinks = defineTable<StoredLink>()

const CONSENT = '本人已阅读本合同全文，有权代表本单位签署，并同意以电子签名方式订立本合同。'
const CONSENT_IN_ENGLISH =
  'I have read the whole contract, am authorised to sign for my company, and agree to sign it electronically.'

const digest = (text: string) => createHash('sha256').update(text).digest('hex')
/**
 * Leaves out the other party's signature, so the digest is the same before and after signing.
 * JSON.stringify drops a key whose value is undefined.
 */
const snapshotDigest = ({ paper }: StoredLink) => digest(JSON.stringify({ ...paper, party: undefined }))
const asFile = async (paper: Paper) => new FileAnswer(await renderContract(paper), 'application/pdf')

/**
 * Times are text running from year to second, so comparing strings compares times. Only a pending
 * link can turn EXPIRED; a signed one stays SIGNED in the company's list.
 */
const statusOf = ({ status, expiresTime }: StoredLink): SigningRecord['status'] =>
  status === 'PENDING' && expiresTime < now() ? 'EXPIRED' : status

/** The newest first. */
const linksOf = (db: Database, kind: ContractKind, { id }: Contract) =>
  db(signingLinks)
    .rows.filter((link) => link.kind === kind && link.contractId === id)
    .toReversed()

/**
 * The name must have 1 to 80 characters after trimming. The time comes from the server's clock,
 * not from the request.
 */
function signatureOf({ signerName, signature }: { signerName?: unknown; signature?: unknown }): Signature {
  const name = typeof signerName === 'string' ? signerName.trim() : ''
  if (!name || name.length > 80) throw new Refusal('请填写签署人姓名', 'Enter the name of the signatory')
  return { name, time: now(), picture: checkSignaturePicture(signature) }
}

/**
 * Touches only links that are still pending and in time, so signed ones keep their state and file.
 */
export function revokeLinks(db: Database, kind: ContractKind, contract: Contract): void {
  for (const link of linksOf(db, kind, contract)) if (statusOf(link) === 'PENDING') link.status = 'REVOKED'
}

/** The link's address begins below the site's origin. */
function invite(
  db: Database,
  kind: ContractKind,
  contract: Contract,
  paper: Paper,
  validDays: number,
): SigningLink {
  // Checked before anything is written, so a wrong number of days leaves the earlier link working.
  // `isInteger` also refuses a missing value or a string.
  if (!Number.isInteger(validDays) || validDays < 1 || validDays > 30) {
    throw new Refusal('链接有效天数须在 1 到 30 之间', 'A link is valid for 1 to 30 days')
  }
  // Has to come before the insert, or the new link would be revoked with the old ones. This way a
  // contract has at most one link open for signing.
  revokeLinks(db, kind, contract)
  // Only the digest is kept, so the address cannot be shown again later; whoever has lost it needs
  // a new invitation.
  const token = randomBytes(24).toString('base64url')
  // The slice keeps the time with its leading space: 2026-01-15 10:30:00 with 2 days gives
  // 2026-01-17 10:30:00.
  const expiresTime = addDays(day(), validDays) + now().slice(10)
  db(signingLinks).insert({
    kind,
    contractId: contract.id,
    tokenDigest: digest(token),
    status: 'PENDING',
    expiresTime,
    paper,
  })
  contract.status = 'PARTY_SIGN'
  // Browsers do not send the part after # to a server, so the token stays out of the page request
  // and is posted in a body instead.
  return { url: `/contract-sign#token=${token}`, expiresTime }
}

/** For pages and tests that begin with the other party: the company has signed, without a picture. */
export function inviteToSign(db: Database, contract: Contract, kind: ContractKind = 'purchase'): string {
  const company = { name: contract.createByName, time: now(), picture: null }
  return invite(db, kind, contract, paperOf(db, kind, contract.id, undefined, company), 7).url
}

const withOrigin = ({ headers, protocol, host }: FastifyRequest, link: SigningLink): SigningLink => ({
  ...link,
  url: (headers.origin ?? `${protocol}://${host}`) + link.url,
})

/**
 * A missing token is hashed as the text "undefined", matches no link and is refused like a wrong
 * one. The expiry test here ignores the status, so a signed link also stops opening after its
 * time.
 */
function linkOf(db: Database, token: unknown): StoredLink {
  const wanted = digest(String(token))
  const link = db(signingLinks).rows.find(({ tokenDigest }) => tokenDigest === wanted)
  if (!link) throw new Refusal('签署链接无效', 'This signing link is not valid')
  if (link.status === 'REVOKED') throw new Refusal('签署链接已撤回', 'This signing link has been revoked')
  if (link.expiresTime < now()) throw new Refusal('签署链接已过期', 'This signing link has expired')
  return link
}

/**
 * Names and numbers come from the link's paper, so the page shows what will be signed even if the
 * contract row has changed.
 */
function publicView(link: StoredLink, say: Call['say']): PublicContractView {
  const { values, party } = link.paper
  return {
    name: values.contractName!,
    contractNo: values.contractNo!,
    partnerName: values.partnerName!,
    status: link.status,
    expiresTime: link.expiresTime,
    consent: say(CONSENT, CONSENT_IN_ENGLISH),
    snapshotDigest: snapshotDigest(link),
    signerName: party?.name ?? null,
    signedTime: party?.time ?? null,
  }
}

function signAsParty(db: Database, link: StoredLink, body: PartySignature): void {
  if (link.status === 'SIGNED') throw new Refusal('合同已签署', 'The contract has been signed already')
  if (body.accepted !== true) throw new Refusal('请确认签署声明', 'Accept the signing declaration')
  // The signer sends back the digest received on opening, which ties the signature to the text
  // that was shown.
  if (body.snapshotDigest !== snapshotDigest(link)) {
    throw new Refusal('合同内容已变化，请重新打开链接', 'The contract has changed; open the link again')
  }
  const { name, path, contract: contractOf } = KINDS[link.kind]
  const contract = contractOf(db, link.contractId)
  expectStatus(contract, 'PARTY_SIGN')
  // Every check, including those of the name and picture, runs before this assignment, so a
  // refusal changes nothing. A new object is needed because a renewed invitation shares its paper
  // with the link it replaced.
  link.paper = { ...link.paper, party: signatureOf(body) }
  link.status = 'SIGNED'
  contract.status = 'ACTIVE'
  // The signer is not a user of the system, so the orders are joined in the name of the contract's
  // creator.
  if (link.kind === 'sales')
    joinEarlierOrders(actor(db, contract.createBy), db(salesContracts).get(contract.id))
  const title = `${name} ${contract.contractNo} 已由对方签署`
  notify(db, [standIn(db, contract.createBy)?.id ?? contract.createBy], {
    title,
    category: 'REMIND',
    link: `${path}?id=${contract.id}`,
  })
}

function serveCompany({ db, get, post }: Api, kind: ContractKind): void {
  const { perms, readPerm } = KINDS[kind]
  const base = `/scm/contract-signing/${kind}/:id`
  const needs = (action: string) => ({ perm: `${perms}:${action}` })
  // Each route finds its contract through `seenBy` before it reads or changes links, as the link
  // table itself is read without that narrowing.
  const contractOf = (call: Call<unknown>) => KINDS[kind].contract(seenBy(call), call.id)

  get<SigningRecord[]>(
    base,
    (call) =>
      linksOf(db, kind, contractOf(call)).map((link) => ({
        id: link.id,
        status: statusOf(link),
        signerName: link.paper.party?.name ?? null,
        signedTime: link.paper.party?.time ?? null,
        expiresTime: link.expiresTime,
      })),
    { perm: readPerm },
  )
  get(
    `${base}/:recordId/pdf`,
    (call) => {
      // Searching only this contract's links means that a record id from another contract is
      // answered as not found.
      const link = linksOf(db, kind, contractOf(call)).find(({ id }) => id === Number(call.params.recordId))
      if (!link) throw new NotFound()
      return asFile(link.paper)
    },
    { perm: readPerm },
  )
  // Without a templateId the number is NaN, which `templateFor` treats as no id and answers with
  // the standard layout.
  get(
    `${base}/preview`,
    (call) => asFile(paperOf(db, kind, contractOf(call).id, Number(call.query.templateId))),
    needs('sign'),
  )
  post<SigningLink, CompanySignature>(
    `${base}/company`,
    (call) => {
      const contract = contractOf(call)
      expectStatus(contract, 'COMPANY_SIGN')
      // Nothing is stored until `invite` has accepted the days, so a bad picture, template or
      // period leaves the contract at COMPANY_SIGN.
      const paper = paperOf(db, kind, contract.id, call.body.templateId, signatureOf(call.body))
      return withOrigin(call.request, invite(db, kind, contract, paper, call.body.validDays))
    },
    needs('sign'),
  )
  post<SigningLink, { validDays: number }>(
    `${base}/invite`,
    (call) => {
      const contract = contractOf(call)
      expectStatus(contract, 'PARTY_SIGN')
      // Takes over the newest link's paper, with the company's signature on it, so the company
      // need not sign again and the text stays the one it signed. `invite` stores a link before it
      // sets PARTY_SIGN, hence one is expected here.
      const { paper } = linksOf(db, kind, contract)[0]!
      return withOrigin(call.request, invite(db, kind, contract, paper, call.body.validDays))
    },
    needs('invite'),
  )
  post(`${base}/revoke`, (call) => revokeLinks(db, kind, contractOf(call)), needs('invite'))
  post(
    `${base}/revise`,
    (call) => {
      const contract = contractOf(call)
      expectStatus(contract, 'COMPANY_SIGN', 'PARTY_SIGN')
      // Open links must end before the contract becomes a draft again, or the other party could
      // still open the old text. An ACTIVE contract cannot come back this way.
      revokeLinks(db, kind, contract)
      Object.assign(contract, { status: 'DRAFT', flowInstanceId: null })
    },
    needs('edit'),
  )
}

/** A signature is a picture. */
const OPEN = { open: true, longestText: 500_000 }

export default defineModule({
  name: 'scm',
  addresses: {
    'contract-sign/index': (db) =>
      inviteToSign(
        db,
        db(purchaseContracts).rows.find(({ status }) => status.endsWith('_SIGN'))!,
      ),
  },
  routes(api) {
    const { db, post } = api
    serveCompany(api, 'purchase')
    serveCompany(api, 'sales')

    post<PublicContractView>(
      '/contract-sign/open',
      ({ body, say }) => publicView(linkOf(db, body.token), say),
      OPEN,
    )
    post('/contract-sign/pdf', ({ body }) => asFile(linkOf(db, body.token).paper), OPEN)
    post<PublicContractView, PartySignature & { token: string }>(
      '/contract-sign/sign',
      ({ body, say }) => {
        const link = linkOf(db, body.token)
        signAsParty(db, link, body)
        // Signing changed this same link object, so the answer already carries the new status,
        // signer and time.
        return publicView(link, say)
      },
      OPEN,
    )
  },
})

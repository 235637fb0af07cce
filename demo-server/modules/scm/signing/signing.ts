// The company signs a copy of the contract as it stands; links show that copy, whatever changes afterwards.
import { createHash, randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type {
  CompanySignature,
  PartySignature,
  PublicContractView,
  SigningLink,
  SigningRecord,
} from '../../../../src/api/scm/contractSigning.ts'
import { depts } from '../../../access.ts'
import { FileAnswer, NotFound, Refusal } from '../../../answers.ts'
import { addDays, day, now } from '../../../clock.ts'
import { defineModule, type Call } from '../../../module.ts'
import { round2 } from '../../../money.ts'
import { notify } from '../../../records.ts'
import { defineTable, type Database } from '../../../state.ts'
import {
  expectStatus,
  purchaseContracts,
  showContract,
  showContractLines,
  type StoredPurchaseContract as Contract,
} from '../contracts.ts'
import { renderContract, type Paper, type Signature } from './pdf.ts'
import { checkSignaturePicture } from './picture.ts'
import { ITEMS_HEAD, templateFor } from './templates.ts'

interface StoredLink {
  id: number
  contractId: number
  /** The token itself is only in the link. */
  tokenDigest: string
  status: Exclude<SigningRecord['status'], 'EXPIRED'>
  expiresTime: string
  paper: Paper
}

export const signingLinks = defineTable<StoredLink>()

const CONSENT = '本人已阅读本合同全文，有权代表本单位签署，并同意以电子签名方式订立本合同。'
const CONSENT_IN_ENGLISH =
  'I have read the whole contract, am authorised to sign for my company, and agree to sign it electronically.'

const digest = (text: string) => createHash('sha256').update(text).digest('hex')
const snapshotDigest = ({ paper }: StoredLink) => digest(JSON.stringify({ ...paper, party: undefined }))
const asFile = async (paper: Paper) => new FileAnswer(await renderContract(paper), 'application/pdf')

const statusOf = ({ status, expiresTime }: StoredLink): SigningRecord['status'] =>
  status === 'PENDING' && expiresTime < now() ? 'EXPIRED' : status

/** The newest first. */
const linksOf = (db: Database, { id }: Contract) =>
  db(signingLinks)
    .rows.filter(({ contractId }) => contractId === id)
    .toReversed()

const figure = (value: number | null, least = 2) =>
  value?.toLocaleString('en-US', { minimumFractionDigits: least, maximumFractionDigits: least ? 4 : 2 }) ??
  '—'

function paperOf(db: Database, contract: Contract, templateId?: number, company?: Signature): Paper {
  const shown = showContract(db, contract)
  const values = {
    contractNo: shown.contractNo,
    contractName: shown.name,
    startDate: shown.startDate,
    endDate: shown.endDate || '长期',
    sourceOrderNo: shown.sourceOrderNo ?? '—',
    companyName: db(depts).rows[0]!.name,
    partnerName: shown.supplierName,
    companySigner: company?.name ?? '',
    companySignedTime: company?.time ?? '',
    currency: shown.currency,
    totalAmount: figure(shown.totalAmount),
    amountLimit: figure(shown.amountLimit),
    wholeDiscount: figure(shown.wholeDiscount),
    paymentDays: figure(shown.paymentDays, 0),
    paymentTerms: shown.paymentTerms ?? '—',
    terms: shown.terms ?? '无',
    remark: shown.remark ?? '',
  }
  const items = showContractLines(db, contract).map(({ qtyLimit, price, ...line }, index) => [
    String(index + 1),
    `${line.materialCode} ${line.materialName}`,
    qtyLimit == null ? '不限' : `${qtyLimit} ${line.unit}`,
    figure(price),
    `${line.taxRate}%`,
    figure(qtyLimit == null ? null : round2(qtyLimit * price)),
  ])
  return { template: templateFor(db, 'PURCHASE', templateId), values, items: [ITEMS_HEAD, ...items], company }
}

function signatureOf({ signerName, signature }: { signerName?: unknown; signature?: unknown }): Signature {
  const name = typeof signerName === 'string' ? signerName.trim() : ''
  if (!name || name.length > 80) throw new Refusal('请填写签署人姓名', 'Enter the name of the signatory')
  return { name, time: now(), picture: checkSignaturePicture(signature) }
}

function revokeLinks(db: Database, contract: Contract): void {
  for (const link of linksOf(db, contract)) if (statusOf(link) === 'PENDING') link.status = 'REVOKED'
}

/** The link's address begins below the site's origin. */
function invite(db: Database, contract: Contract, paper: Paper, validDays: number): SigningLink {
  if (!Number.isInteger(validDays) || validDays < 1 || validDays > 30) {
    throw new Refusal('链接有效天数须在 1 到 30 之间', 'A link is valid for 1 to 30 days')
  }
  revokeLinks(db, contract)
  const token = randomBytes(24).toString('base64url')
  const expiresTime = addDays(day(), validDays) + now().slice(10)
  db(signingLinks).insert({
    contractId: contract.id,
    tokenDigest: digest(token),
    status: 'PENDING',
    expiresTime,
    paper,
  })
  contract.status = 'PARTY_SIGN'
  return { url: `/contract-sign#token=${token}`, expiresTime }
}

/** For pages and tests that begin with the other party: the company has signed, without a picture. */
export function inviteToSign(db: Database, contract: Contract): string {
  const company = { name: contract.createByName, time: now(), picture: null }
  return invite(db, contract, paperOf(db, contract, undefined, company), 7).url
}

const withOrigin = ({ headers, protocol, host }: FastifyRequest, link: SigningLink): SigningLink => ({
  ...link,
  url: (headers.origin ?? `${protocol}://${host}`) + link.url,
})

function contractOf({ db, params, id }: Pick<Call, 'db' | 'params' | 'id'>): Contract {
  if (params.kind !== 'purchase') throw new NotFound()
  return db(purchaseContracts).get(id)
}

function linkOf(db: Database, token: unknown): StoredLink {
  const wanted = digest(String(token))
  const link = db(signingLinks).rows.find(({ tokenDigest }) => tokenDigest === wanted)
  if (!link) throw new Refusal('签署链接无效', 'This signing link is not valid')
  if (link.status === 'REVOKED') throw new Refusal('签署链接已撤回', 'This signing link has been revoked')
  if (link.expiresTime < now()) throw new Refusal('签署链接已过期', 'This signing link has expired')
  return link
}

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
  if (body.snapshotDigest !== snapshotDigest(link)) {
    throw new Refusal('合同内容已变化，请重新打开链接', 'The contract has changed; open the link again')
  }
  const contract = db(purchaseContracts).get(link.contractId)
  expectStatus(contract, 'PARTY_SIGN')
  link.paper = { ...link.paper, party: signatureOf(body) }
  link.status = 'SIGNED'
  contract.status = 'ACTIVE'
  const title = `采购合同 ${contract.contractNo} 已由对方签署`
  notify(db, [contract.createBy], { title, category: 'REMIND', link: `/scm/contract?id=${contract.id}` })
}

const BASE = '/scm/contract-signing/:kind/:id'
const needs = (action: string) => ({ perm: `scm:contract:${action}` })
const OPEN = { open: true }

export default defineModule({
  name: 'scm',
  addresses: {
    'contract-sign/index': (db) =>
      inviteToSign(
        db,
        db(purchaseContracts).rows.find(({ status }) => status.endsWith('_SIGN'))!,
      ),
  },
  routes({ db, get, post }) {
    get<SigningRecord[]>(
      BASE,
      (call) =>
        linksOf(db, contractOf(call)).map((link) => ({
          id: link.id,
          status: statusOf(link),
          signerName: link.paper.party?.name ?? null,
          signedTime: link.paper.party?.time ?? null,
          expiresTime: link.expiresTime,
        })),
      needs('list'),
    )
    get(
      `${BASE}/:recordId/pdf`,
      (call) => {
        const link = linksOf(db, contractOf(call)).find(({ id }) => id === Number(call.params.recordId))
        if (!link) throw new NotFound()
        return asFile(link.paper)
      },
      needs('list'),
    )
    get(
      `${BASE}/preview`,
      (call) => asFile(paperOf(db, contractOf(call), Number(call.query.templateId))),
      needs('sign'),
    )
    post<SigningLink, CompanySignature>(
      `${BASE}/company`,
      (call) => {
        const contract = contractOf(call)
        expectStatus(contract, 'COMPANY_SIGN')
        const paper = paperOf(db, contract, call.body.templateId, signatureOf(call.body))
        return withOrigin(call.request, invite(db, contract, paper, call.body.validDays))
      },
      needs('sign'),
    )
    post<SigningLink, { validDays: number }>(
      `${BASE}/invite`,
      (call) => {
        const contract = contractOf(call)
        expectStatus(contract, 'PARTY_SIGN')
        const { paper } = linksOf(db, contract)[0]!
        return withOrigin(call.request, invite(db, contract, paper, call.body.validDays))
      },
      needs('invite'),
    )
    post(`${BASE}/revoke`, (call) => revokeLinks(db, contractOf(call)), needs('invite'))
    post(
      `${BASE}/revise`,
      (call) => {
        const contract = contractOf(call)
        expectStatus(contract, 'COMPANY_SIGN', 'PARTY_SIGN')
        revokeLinks(db, contract)
        Object.assign(contract, { status: 'DRAFT', flowInstanceId: null })
      },
      needs('edit'),
    )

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
        return publicView(link, say)
      },
      OPEN,
    )
  },
})

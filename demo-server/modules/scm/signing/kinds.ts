// What purchase and sales contracts differ in when they are signed.
import type { ContractKind } from '../../../../src/api/scm/contractSigning.ts'
import type { ContractTemplateKind } from '../../../../src/api/scm/contractTemplate.ts'
import type { Made } from '../../../access.ts'
import { round2 } from '../../../money.ts'
import type { Database } from '../../../state.ts'
import { PLATFORM_TENANT, tenants } from '../../../tenants.ts'
import { salesContracts, showSalesContract, showSalesContractLines } from '../../crm/contractBook.ts'
import { purchaseContracts, showContract, showContractLines } from '../contracts.ts'
import type { Paper, Signature } from './pdf.ts'
import { ITEMS_HEAD, templateFor } from './templates.ts'

/**
 * The fields that signing needs from either kind of contract. Signing writes `status` through this
 * type, so the `contract` lookups below have to hand out the stored row and not a copy.
 */
export interface Contract extends Made {
  id: number
  contractNo: string
  status: string
}

/**
 * `satisfies` makes the compiler demand an entry for each ContractKind but keeps the exact type of
 * every member, so `agreed` and `contract` stay callable although the index signature says
 * unknown.
 */
export const KINDS = {
  purchase: {
    name: '采购合同',
    path: '/scm/contract',
    template: 'PURCHASE',
    readPerm: 'scm:contract:list',
    perms: 'scm:contract',
    // The caller's `db` decides which rows can be found: company routes pass one narrowed by
    // `seenBy`, the other party's signing passes the plain one.
    contract: (db: Database, id: number): Contract => db(purchaseContracts).get(id),
    agreed: purchaseTerms,
  },
  sales: {
    name: '销售合同',
    path: '/scm/sales-contract',
    template: 'SALES',
    readPerm: 'crm:contract:list',
    perms: 'scm:salesContract',
    contract: (db: Database, id: number): Contract => db(salesContracts).get(id),
    agreed: salesTerms,
  },
} satisfies Record<ContractKind, { template: ContractTemplateKind; [more: string]: unknown }>

/**
 * With the default, 1234.5 becomes 1,234.50; with `least` 0, 30 stays 30. Null gives a dash, while
 * zero is a figure and prints as 0.00.
 */
const figure = (value: number | null, least = 2) =>
  value?.toLocaleString('en-US', { minimumFractionDigits: least, maximumFractionDigits: least ? 4 : 2 }) ??
  '—'

/**
 * Leaves `companyName` null, which makes `paperOf` fall back to the platform tenant's name.
 */
function purchaseTerms(db: Database, id: number) {
  const contract = db(purchaseContracts).get(id)
  const shown = showContract(db, contract)
  return {
    ...shown,
    partnerName: shown.supplierName,
    companyName: null,
    lines: showContractLines(db, contract),
  }
}

function salesTerms(db: Database, id: number) {
  const contract = db(salesContracts).get(id)
  const shown = showSalesContract(db, contract)
  // One stored amount serves two meanings. With 5000, a FIXED contract shows a total of 5,000.00
  // and a dash for the limit; other types show the reverse, and there an amount of 0 counts as no
  // limit.
  const isFixed = shown.contractType === 'FIXED'
  return {
    ...shown,
    partnerName: shown.customerName,
    sourceOrderNo: shown.orderNo,
    totalAmount: isFixed ? shown.amount : null,
    amountLimit: (!isFixed && shown.amount) || null,
    paymentDays: null,
    paymentTerms: contract.plans.map(({ planDate, amount }) => `${planDate} 付 ${figure(amount)}`).join('；'),
    // The paper names the whole discount by itself, so its lines are those before it.
    lines: showSalesContractLines(db, contract).map((line) => ({
      ...line,
      price: line.origPrice ?? line.price,
    })),
  }
}

/**
 * Turns a contract into finished text, so a stored paper does not follow later changes to the
 * contract. Without `company` the signer's fields stay empty, as in a preview; the other party's
 * signature is added only on signing.
 */
export function paperOf(
  db: Database,
  kind: ContractKind,
  id: number,
  templateId?: number,
  company?: Signature,
): Paper {
  const shown = KINDS[kind].agreed(db, id)
  // The keys are the variable names that templates may use. `||` also replaces an empty string, as
  // when a sales contract has no payment plans, whereas `??` replaces only null or undefined.
  const values = {
    contractNo: shown.contractNo,
    contractName: shown.name,
    startDate: shown.startDate ?? shown.signDate,
    endDate: shown.endDate || '长期',
    sourceOrderNo: shown.sourceOrderNo ?? '—',
    companyName: shown.companyName || db(tenants).get(PLATFORM_TENANT).name,
    partnerName: shown.partnerName,
    companySigner: company?.name ?? '',
    companySignedTime: company?.time ?? '',
    currency: shown.currency,
    totalAmount: figure(shown.totalAmount),
    amountLimit: figure(shown.amountLimit),
    wholeDiscount: figure(shown.wholeDiscount),
    paymentDays: figure(shown.paymentDays, 0),
    paymentTerms: shown.paymentTerms || '—',
    terms: shown.terms ?? '无',
    remark: shown.remark ?? '',
  }
  // The cells follow the order of ITEMS_HEAD. A quantity of 10 at 20 gives an amount of 200.00; a
  // line without a quantity limit has no amount to work out and shows a dash.
  const items = shown.lines.map(({ qtyLimit, price, ...line }, index) => [
    String(index + 1),
    `${line.materialCode} ${line.materialName}`,
    qtyLimit == null ? '不限' : `${qtyLimit} ${line.unit}`,
    figure(price),
    `${line.taxRate}%`,
    figure(qtyLimit == null ? null : round2(qtyLimit * price)),
  ])
  const template = templateFor(db, KINDS[kind].template, templateId)
  return { template, values, items: [ITEMS_HEAD, ...items], company }
}

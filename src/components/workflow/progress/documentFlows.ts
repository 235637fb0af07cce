/*
 * Holds the lifecycle of each kind of business document as data and picks the one that fits a
 * record. Most entries are built once, when the module loads, from path strings that defineFlow
 * and defineApprovalFlow parse; stock and note are functions that choose between two prebuilt
 * flows. Callers go through flowOf, which checks the name and resolves those functions, and
 * buildDocumentGraph lays out the result. Definitions are shared between calls, so treat them as
 * read-only. The order of transitions in the strings matters, since the layout hands out lanes and
 * starting points of lines in that order.
 */
import {
  APPROVING,
  defineApprovalFlow,
  defineFlow,
  defineRecordedFlow,
  type DocumentFlowDefinition,
  type DocumentRecord,
} from './documentFlow'

/**
 * Each pair names the record fields for the person and the time, in that order, because evidenceOf
 * takes them by position. Without `as const` the pairs would widen to string[] and no longer fit
 * the tuples that `evidence` asks for.
 */
const approved = { APPROVED: ['approveByName', 'approveTime'] } as const
/**
 * For flows in which confirming finishes the document. A stock transfer can't share it: there the
 * same two fields belong to TRANSIT, and DONE is proved by the receipt.
 */
const confirmed = { DONE: ['confirmByName', 'confirmTime'] } as const
/**
 * A loan goes on from PAID to CLEARED, so for loans these fields tell of the payout, not of the
 * repayment.
 */
const paid = { PAID: ['payByName', 'payTime'] } as const

/** Orders are drawn on a plan of their own. */
const order: DocumentFlowDefinition = {
  number: 'orderNo',
  dict: 'scm_order_status',
  main: [],
  transitions: [{ from: APPROVING, to: 'DRAFT', action: 'returnDraft', alternate: true }],
}

/**
 * A settlement or project cost without a status stands at the end of its path: {} gives APPROVED,
 * while { status: 'APPROVING' } keeps its own value. Because of `||`, a status of 0 is replaced
 * just like null and undefined.
 */
const statusOrApproved = ({ status }: DocumentRecord) => status || 'APPROVED'

/**
 * The path grows to DRAFT, APPROVING, TRANSIT, DONE, and transferDirect remains as a way from
 * DRAFT to TRANSIT that skips the approval. Passing the approval therefore puts the goods in
 * transit; only the receipt leads to DONE.
 */
const stockTransfer = defineApprovalFlow(
  'docNo',
  'wms_doc_status',
  'DRAFT -transferDirect-> TRANSIT -receive-> DONE',
  '',
  { evidence: { TRANSIT: ['confirmByName', 'confirmTime'], DONE: ['receiveByName', 'receiveTime'] } },
)
/**
 * Grows to DRAFT, APPROVING, DONE, with stockDirect as the way past the approval. It shares the
 * number field and the dictionary with the transfer, so choosing between the two changes the path
 * and the evidence but not how states are labelled.
 */
const stockDocument = defineApprovalFlow('docNo', 'wms_doc_status', 'DRAFT -stockDirect-> DONE', '', {
  evidence: confirmed,
})

/**
 * Written with defineFlow because its approval has a state of its own, ENDORSING, and begins at
 * HELD instead of a draft. The first `HELD -endorse-> ENDORSED` among the further transitions is
 * the way without approval; it spans two steps and so is drawn above the row. The two joined
 * strings need the comma and space between them: without it COLLECTED and HELD would be read as
 * one state, COLLECTEDHELD.
 */
const receivableNote = defineFlow(
  'noteNo',
  'fin_note_status',
  'HELD -submitEndorse-> ENDORSING -endorse-> ENDORSED',
  'HELD -endorse-> ENDORSED, ENDORSING ~returnDraft~> HELD, HELD -discount-> DISCOUNTED, HELD -collect-> COLLECTED, ' +
    'HELD ~dishonor~> DISHONORED, DISCOUNTED ~undoNote~> HELD, COLLECTED ~undoNote~> HELD, DISHONORED ~undoNote~> HELD',
)
/**
 * The path starts inside the approval, so there is no draft and no submit. For the same reason
 * returnDraft leads to CANCELLED here, although in flows made by defineApprovalFlow the same
 * action goes back to the first state.
 */
const payableNote = defineFlow(
  'noteNo',
  'fin_note_status',
  'ISSUING -pass-> ISSUED -pay-> PAID',
  'ISSUING ~returnDraft~> CANCELLED, PAID ~undoNote~> ISSUED',
)

/** Every kind of business document that shows its progress, by the name that its pages use. */
export const documentFlows = {
  purchaseOrder: order,
  salesOrder: order,
  requisition: defineApprovalFlow(
    'reqNo',
    'scm_requisition_status',
    'DRAFT -approveDirect-> APPROVED -makePurchase-> ORDERED',
    'DRAFT ~close~> CLOSED, APPROVED ~close~> CLOSED, ORDERED ~purchaseDeleted~> APPROVED',
    { evidence: approved },
  ),
  quotation: defineApprovalFlow(
    'quoteNo',
    'scm_quotation_status',
    'DRAFT -approveDirect-> APPROVED -makeSale-> ORDERED',
    'DRAFT ~markLost~> LOST, APPROVED ~markLost~> LOST, ORDERED ~saleDeleted~> APPROVED',
    { evidence: approved },
  ),
  purchaseContract: defineApprovalFlow(
    'contractNo',
    'scm_contract_status',
    'DRAFT -submit-> COMPANY_SIGN -companySign-> PARTY_SIGN -partySign-> ACTIVE -close-> CLOSED',
  ),
  salesContract: defineApprovalFlow(
    'contractNo',
    'crm_contract_status',
    'DRAFT -submit-> COMPANY_SIGN -companySign-> PARTY_SIGN -partySign-> ACTIVE -close-> CLOSED',
    'COMPANY_SIGN ~returnDraft~> DRAFT, PARTY_SIGN ~returnDraft~> DRAFT, COMPANY_SIGN ~close~> CLOSED, ' +
      'PARTY_SIGN ~close~> CLOSED, ACTIVE -complete-> COMPLETED, ACTIVE ~terminate~> TERMINATED',
  ),
  inquiry: defineFlow(
    'inquiryNo',
    'scm_inquiry_status',
    'QUOTING -award-> FINISHED',
    'QUOTING ~close~> CLOSED',
  ),
  tender: defineFlow(
    'tenderNo',
    'scm_tender_status',
    'DRAFT -publish-> BIDDING -openBid-> OPENED -award-> AWARDED',
    'DRAFT ~cancel~> CANCELLED, BIDDING ~cancel~> CANCELLED, OPENED ~cancel~> CANCELLED',
  ),
  delivery: defineFlow(
    'deliveryNo',
    'scm_delivery_status',
    'PENDING -pick-> PICKED -ship-> SHIPPED',
    'PENDING ~cancel~> CANCELLED, PICKED ~cancel~> CANCELLED',
  ),
  asn: defineFlow(
    'asnNo',
    'scm_asn_status',
    'SUBMITTED -receive-> RECEIVED',
    'SUBMITTED ~cancel~> CANCELLED',
  ),
  shipment: defineFlow(
    'shipNo',
    'scm_shipment_status',
    'PENDING -ship-> SHIPPED -sign-> SIGNED',
    'SHIPPED ~markException~> EXCEPTION, EXCEPTION -resumeShipping-> SHIPPED, EXCEPTION -sign-> SIGNED',
    { evidence: { SHIPPED: ['shipByName', 'shipDate'], SIGNED: ['signByName', 'signDate'] } },
  ),
  wave: defineFlow('waveNo', 'scm_wave_status', 'PICKING -pick-> DONE', 'PICKING ~cancel~> CANCELLED'),
  trade: defineRecordedFlow('docNo'),
  rebate: defineFlow('rebateNo', 'scm_rebate_status', 'ACTIVE -settle-> SETTLED'),
  orderChange: defineFlow(
    'changeNo',
    'scm_order_change_status',
    'APPROVING -pass-> APPROVED',
    'APPROVING ~reject~> REJECTED',
  ),

  // Either sign is enough. The flag may arrive as 1 or '1', hence Number; a missing flag becomes
  // NaN and null becomes 0, so both fall through to the status. With { inTransit: 1, status:
  // 'DONE' } the flag still selects the transfer path, so TRANSIT stays on the drawing after the
  // goods have arrived.
  stock: ({ inTransit, status }: DocumentRecord) =>
    Number(inTransit) === 1 || status === 'TRANSIT' ? stockTransfer : stockDocument,
  stockCheck: defineApprovalFlow('docNo', 'wms_doc_status', 'DRAFT -adjustDirect-> DONE', '', {
    evidence: confirmed,
  }),
  assembly: defineFlow('assemblyNo', undefined, 'DRAFT -confirm-> DONE', '', {
    labels: { DRAFT: 'wms.assembly.draft', DONE: 'workflow.progress.states.RECORDED' },
  }),
  stockHold: defineFlow(
    'inspNo',
    'wms_hold_status',
    'PENDING -releaseStock-> RELEASED',
    'PENDING ~inspectionFailed~> REJECTED, REJECTED -releaseStock-> RELEASED, ' +
      'PENDING ~returnStock~> RETURNED, REJECTED ~returnStock~> RETURNED',
  ),

  voucher: defineApprovalFlow(
    'voucherNo',
    'fin_voucher_status',
    'DRAFT -auditDirect-> AUDITED -post-> POSTED',
    'AUDITED ~undoAudit~> DRAFT, POSTED ~undoPost~> AUDITED',
    { evidence: { AUDITED: ['auditByName', 'auditTime'], POSTED: ['postByName', 'postTime'] } },
  ),
  expenseClaim: defineApprovalFlow(
    'claimNo',
    'fin_claim_status',
    'DRAFT -approveDirect-> APPROVED -pay-> PAID',
    '',
    { evidence: paid },
  ),
  loan: defineApprovalFlow(
    'loanNo',
    'fin_loan_status',
    'DRAFT -approveDirect-> APPROVED -pay-> PAID -repay-> CLEARED',
    '',
    { evidence: paid },
  ),
  settlement: defineFlow(
    'settleNo',
    'sys_approve_status',
    'CREATED -submit-> APPROVING -pass-> APPROVED',
    'CREATED -activateDirect-> APPROVED, APPROVING ~reject~> REJECTED, APPROVING ~withdraw~> CANCELED',
    { status: statusOrApproved },
  ),
  invoice: defineFlow('invoiceNo', undefined, 'VALID', 'VALID ~void~> VOID'),
  // This `kind` is a field of the record, not the name by which flowOf looks up the entry. Any
  // value other than RECEIVABLE, a missing one included, gives the payable flow, so a record that
  // isn't loaded yet is drawn as payable.
  note: ({ kind }: DocumentRecord) => (kind === 'RECEIVABLE' ? receivableNote : payableNote),
  advance: defineFlow(
    'advanceNo',
    'fin_bill_status',
    'UNSETTLED -settlePartial-> PARTIAL -settleBalance-> SETTLED',
    'UNSETTLED -settleBalance-> SETTLED',
    {
      // The state is worked out from the amounts, and a status on the record is ignored. Both
      // amounts go through Number because they may be texts: compared as texts, '30.00' would rank
      // above '100.00' and a partly used advance would count as settled.
      status({ usedAmount, amount }) {
        // A missing or null amount counts as nothing used. This has to come first: with 0 used of
        // 0, the comparison below would say SETTLED.
        if (Number(usedAmount ?? 0) <= 0) return 'UNSETTLED'
        // Using 30 of 100 gives PARTIAL, 100 or more of 100 gives SETTLED. If `amount` is missing,
        // the comparison is with NaN and therefore false, which leaves PARTIAL.
        return Number(usedAmount) >= Number(amount) ? 'SETTLED' : 'PARTIAL'
      },
    },
  ),
  bankTransfer: defineRecordedFlow('transferNo'),
  bill: defineFlow(
    'billNo',
    'fin_bill_status',
    'UNSETTLED -settlePartial-> PARTIAL -settleBalance-> SETTLED',
    'UNSETTLED -settleBalance-> SETTLED, SETTLED ~undoSettlement~> PARTIAL, ' +
      'SETTLED ~undoSettlement~> UNSETTLED, PARTIAL ~undoSettlement~> UNSETTLED',
  ),
  offset: defineFlow('offsetNo', 'fin_offset_status', 'DRAFT -review-> REVIEWED'),
  statement: defineFlow(
    'statementNo',
    'fin_statement_status',
    'DRAFT -send-> SENT -confirm-> CONFIRMED',
    'SENT ~dispute~> DISPUTED, DISPUTED -resend-> SENT',
  ),
  assetCheck: defineFlow('checkNo', 'fin_asset_check_status', 'CHECKING -completeCheck-> DONE'),
  consumable: defineFlow('useNo', 'fin_consumable_status', 'DRAFT -confirmIssue-> CONFIRMED'),
  standardCost: defineFlow('name', 'fin_std_cost_status', 'DRAFT -publish-> RELEASED'),

  workOrder: defineFlow(
    'woNo',
    'mes_wo_status',
    'DRAFT -release-> RELEASED -startWork-> STARTED -finishWork-> COMPLETED',
    'RELEASED ~close~> CLOSED, STARTED ~close~> CLOSED',
    { evidence: { RELEASED: ['releaseByName', 'releaseTime'], COMPLETED: ['finishByName', 'finishTime'] } },
  ),
  productionPlan: defineFlow(
    'planNo',
    'mes_plan_status',
    'DRAFT -confirm-> CONFIRMED -close-> CLOSED',
    'DRAFT ~close~> CLOSED',
  ),
  inspection: defineFlow('inspNo', undefined, 'DRAFT -confirmInspection-> CONFIRMED', '', {
    labels: { DRAFT: 'mes.inspection.draft', CONFIRMED: 'mes.inspection.confirmed' },
  }),
  ecn: defineApprovalFlow(
    'ecnNo',
    'mes_ecn_status',
    'DRAFT -approveDirect-> APPROVED -effect-> EFFECTIVE',
    'DRAFT ~cancel~> CANCELLED, APPROVED ~cancel~> CANCELLED',
  ),
  technicalDoc: defineFlow('name', 'mes_doc_status', 'DRAFT -publish-> RELEASED -supersede-> OBSOLETE'),
  supplement: defineFlow(
    'suppNo',
    'mes_supplement_status',
    'CREATED -submit-> APPROVING -pass-> APPROVED -issue-> DONE',
    'CREATED -approveDirect-> APPROVED, APPROVING ~reject~> REJECTED, APPROVING ~withdraw~> CANCELED',
    { evidence: { ...approved, DONE: ['issueByName', 'issueTime'] } },
  ),
  workMaterial: defineRecordedFlow('docNo'),
  maintenance: defineFlow(
    'orderNo',
    'mes_maintain_status',
    'PENDING -startWork-> IN_PROGRESS -finishMaintenance-> DONE',
  ),

  ncr: defineApprovalFlow(
    'ncrNo',
    'qms_ncr_status',
    'OPEN -disposeDirect-> DONE',
    'OPEN ~cancel~> CANCELLED',
  ),
  capa: defineFlow(
    'capaNo',
    'qms_capa_status',
    'OPEN -submitVerification-> VERIFYING -verificationPassed-> CLOSED',
    'VERIFYING ~verificationFailed~> OPEN',
  ),
  qualityClaim: defineFlow(
    'claimNo',
    'qms_claim_status',
    'DRAFT -confirm-> CONFIRMED',
    'DRAFT ~cancel~> CANCELLED',
  ),

  opportunity: defineFlow(
    'oppNo',
    'crm_opp_stage',
    'INITIAL -confirmNeeds-> NEEDS -quote-> PROPOSAL -negotiate-> NEGOTIATION -win-> WON',
    'INITIAL ~markLost~> LOST, NEEDS ~markLost~> LOST, PROPOSAL ~markLost~> LOST, NEGOTIATION ~markLost~> LOST',
    { status: ({ stage }) => stage },
  ),
  ticket: defineFlow(
    'ticketNo',
    'crm_ticket_status',
    'OPEN -process-> PROCESSING -resolve-> RESOLVED -close-> CLOSED',
    'OPEN -resolve-> RESOLVED, RESOLVED ~reopen~> PROCESSING, CLOSED ~reopen~> PROCESSING',
  ),

  project: defineApprovalFlow(
    'code',
    'pm_project_status',
    'PLANNING -startDirect-> ACTIVE -complete-> FINISHED -close-> CLOSED',
    'ACTIVE ~pause~> SUSPENDED, SUSPENDED -resume-> ACTIVE',
  ),
  projectCost: defineFlow(
    'sourceNo',
    'sys_approve_status',
    'CREATED -submit-> APPROVING -pass-> APPROVED',
    'CREATED -activateDirect-> APPROVED, APPROVING ~reject~> REJECTED',
    { status: statusOrApproved },
  ),
  timesheet: defineFlow(
    undefined,
    'pm_timesheet_status',
    'SUBMITTED -pass-> APPROVED',
    'SUBMITTED ~reject~> REJECTED, REJECTED -submitAgain-> SUBMITTED',
  ),

  leave: defineFlow(
    'leaveNo',
    'hr_leave_status',
    'APPROVING -pass-> APPROVED',
    'APPROVING ~reject~> REJECTED, APPROVING ~withdraw~> CANCELED, APPROVED ~cancel~> CANCELED',
    { evidence: approved },
  ),
  attendanceCorrection: defineFlow(
    'correctionNo',
    undefined,
    'APPROVING -pass-> APPROVED',
    'APPROVING ~reject~> REJECTED, APPROVING ~withdraw~> CANCELED',
    {
      evidence: approved,
      labels: {
        APPROVING: 'hrCorrection.status.APPROVING',
        APPROVED: 'hrCorrection.status.APPROVED',
        REJECTED: 'hrCorrection.status.REJECTED',
        CANCELED: 'hrCorrection.status.CANCELED',
      },
    },
  ),
  payroll: defineApprovalFlow(
    'payrollNo',
    'hr_payroll_status',
    'DRAFT -confirmDirect-> CONFIRMED -disburse-> PAID',
    'CONFIRMED ~undoConfirm~> DRAFT',
  ),
  laborContract: defineFlow(
    'contractNo',
    'hr_contract_status',
    'ACTIVE -expire-> EXPIRED',
    'ACTIVE -renew-> RENEWED, EXPIRED -renew-> RENEWED, ACTIVE ~terminate~> TERMINATED',
  ),
  recruit: defineApprovalFlow(
    'recruitNo',
    'hr_recruit_status',
    'DRAFT -startRecruiting-> OPEN -close-> CLOSED',
  ),
  performance: defineFlow('name', 'hr_perf_status', 'DRAFT -launchPerformance-> SCORING -archive-> FINISHED'),
  training: defineFlow(
    'title',
    'hr_training_status',
    'PLANNED -start-> ONGOING -finish-> FINISHED',
    'PLANNED ~cancel~> CANCELED, ONGOING ~cancel~> CANCELED',
  ),
} satisfies Record<string, DocumentFlowDefinition | ((record: DocumentRecord) => DocumentFlowDefinition)>

/**
 * The union of the literal names. It stays this narrow because the table is checked with
 * `satisfies`; a Record<string, ...> annotation would turn it into plain string and would also
 * hide which entries are functions.
 */
export type DocumentKind = keyof typeof documentFlows

/**
 * These are the two kinds that share `order`, whose path is empty. Another kind given that
 * definition has to be added here too, or callers can't tell it from one that has a path to draw.
 */
export const isOrder = (kind: string) => kind === 'purchaseOrder' || kind === 'salesOrder'

/**
 * Gives undefined for an unknown name, so callers with names from outside must handle that. For
 * stock and note the answer depends on the record: resolve it again when the record changes, or
 * the old path stays. An empty record is accepted and leads to the plain stock document or the
 * payable note.
 */
export function flowOf(kind: string, record: DocumentRecord): DocumentFlowDefinition | undefined {
  // Only the table's own keys count. A bare lookup of 'toString' would find the function that
  // every object inherits, and the last line would then call it as if it chose a flow.
  if (!Object.hasOwn(documentFlows, kind)) return undefined
  // The cast holds because the check above has shown that the name is a key of the table.
  const flow = documentFlows[kind as DocumentKind]
  // The other entries are returned as the same object each time, so purchaseOrder and salesOrder
  // even give one and the same definition.
  return typeof flow === 'function' ? flow(record) : flow
}

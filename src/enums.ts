// Codes that the client and the server exchange. A member's value is its own name. Their labels come from the
// dictionary or the message keys named above an enum, otherwise from the page that shows them.

export const AdvanceKind = { RECEIPT: 'RECEIPT', PAYMENT: 'PAYMENT' } as const
/**
 * The type bears the constant's name, so one import serves as value and as type. It is derived
 * from the members, here 'RECEIPT' | 'PAYMENT', and a member added above widens it by itself.
 * Without `as const` the values would widen to string, and this type with them.
 */
export type AdvanceKind = (typeof AdvanceKind)[keyof typeof AdvanceKind]

export const AiChatRole = { USER: 'USER', ASSISTANT: 'ASSISTANT', TOOL: 'TOOL' } as const
/**
 * The codes are in capitals: a role written 'user' doesn't fit the type and has to be mapped
 * first.
 */
export type AiChatRole = (typeof AiChatRole)[keyof typeof AiChatRole]

export const AiFeature = {
  CHAT: 'CHAT',
  EXTRACT: 'EXTRACT',
  CLEANSE: 'CLEANSE',
  REPORT: 'REPORT',
  TEST: 'TEST',
} as const
/**
 * A Record keyed by this type must name all five features, so a new one shows up as a compile
 * error wherever such a map lacks it.
 */
export type AiFeature = (typeof AiFeature)[keyof typeof AiFeature]

export const AiProvider = {
  DEEPSEEK: 'DEEPSEEK',
  QWEN: 'QWEN',
  ZHIPU: 'ZHIPU',
  MOONSHOT: 'MOONSHOT',
  DOUBAO: 'DOUBAO',
  CUSTOM: 'CUSTOM',
} as const
/**
 * CUSTOM is in the union beside the named providers, so a switch isn't exhaustive until it handles
 * that one as well.
 */
export type AiProvider = (typeof AiProvider)[keyof typeof AiProvider]

/** Texts ai.report.type.<member> */
export const AiReportPeriod = { WEEK: 'WEEK', MONTH: 'MONTH' } as const
/**
 * FundPlanGranularity has the same two values, and TypeScript lets either type stand for the
 * other: unions of strings are compared by their members, not by their names.
 */
export type AiReportPeriod = (typeof AiReportPeriod)[keyof typeof AiReportPeriod]

export const AiReportStatus = { GENERATING: 'GENERATING', DONE: 'DONE', FAILED: 'FAILED' } as const
/**
 * CleanseTaskStatus shares FAILED alone with this. It has COMPLETED and no DONE, so one test for
 * success can't serve both.
 */
export type AiReportStatus = (typeof AiReportStatus)[keyof typeof AiReportStatus]

/** Dictionary hr_appraisal_status */
export const AppraisalStatus = { SELF: 'SELF', REVIEW: 'REVIEW', DONE: 'DONE' } as const
export type AppraisalStatus = (typeof AppraisalStatus)[keyof typeof AppraisalStatus]

/** Dictionary sys_approve_status */
export const ApprovalStatus = {
  APPROVED: 'APPROVED',
  APPROVING: 'APPROVING',
  REJECTED: 'REJECTED',
  CANCELED: 'CANCELED',
  DONE: 'DONE',
} as const
/**
 * CANCELED has one L here, and two in AsnStatus or DeliveryStatus. The spelling is part of the
 * code exchanged with the server, so it can't be evened out on this side alone.
 */
export type ApprovalStatus = (typeof ApprovalStatus)[keyof typeof ApprovalStatus]

export const ApproveMode = { SEQUENTIAL: 'SEQUENTIAL', AND: 'AND', OR: 'OR' } as const
export type ApproveMode = (typeof ApproveMode)[keyof typeof ApproveMode]

export const ArApKind = { AR: 'AR', AP: 'AP' } as const
/**
 * Both values are also in FundPlanSource and VoucherSourceType, so a kind can be passed on as
 * either source. The way back needs a check, as those unions are wider.
 */
export type ArApKind = (typeof ArApKind)[keyof typeof ArApKind]

/** Dictionary scm_asn_status */
export const AsnStatus = { SUBMITTED: 'SUBMITTED', RECEIVED: 'RECEIVED', CANCELLED: 'CANCELLED' } as const
/**
 * CANCELLED has two L here; comparing a status of this type with ApprovalStatus.CANCELED doesn't
 * compile.
 */
export type AsnStatus = (typeof AsnStatus)[keyof typeof AsnStatus]

/** Dictionary wms_assembly_kind */
export const AssemblyKind = { ASSEMBLE: 'ASSEMBLE', DISASSEMBLE: 'DISASSEMBLE' } as const
/**
 * Neither member equals the ASSEMBLY of StockInType and StockOutType, so passing a kind on as one
 * of those takes a mapping.
 */
export type AssemblyKind = (typeof AssemblyKind)[keyof typeof AssemblyKind]

/** Dictionary fin_asset_check_result */
export const AssetCheckResult = {
  PENDING: 'PENDING',
  NORMAL: 'NORMAL',
  MOVED: 'MOVED',
  LOSS: 'LOSS',
  GAIN: 'GAIN',
} as const
/**
 * PENDING is a value like the others: that a result is present doesn't mean the check is done, so
 * compare with the member.
 */
export type AssetCheckResult = (typeof AssetCheckResult)[keyof typeof AssetCheckResult]

/** Dictionary fin_asset_check_status */
export const AssetCheckStatus = { CHECKING: 'CHECKING', DONE: 'DONE' } as const
export type AssetCheckStatus = (typeof AssetCheckStatus)[keyof typeof AssetCheckStatus]

/** Dictionary fin_asset_move_type */
export const AssetMoveType = { ASSIGN: 'ASSIGN', RETURN: 'RETURN', TRANSFER: 'TRANSFER' } as const
/**
 * TRANSFER is also in StockBizType, EmployeeChangeType and VoucherSourceType. The string doesn't
 * tell which is meant; the field that holds it does.
 */
export type AssetMoveType = (typeof AssetMoveType)[keyof typeof AssetMoveType]

/** Dictionary fin_asset_status */
export const AssetStatus = { IN_USE: 'IN_USE', IDLE: 'IDLE', DISPOSED: 'DISPOSED' } as const
/**
 * IDLE is shared with EquipmentStatus and IN_USE with MoldStatus, but what is DISPOSED here has no
 * such code there: those two have SCRAPPED.
 */
export type AssetStatus = (typeof AssetStatus)[keyof typeof AssetStatus]

export const AssigneeType = {
  USER: 'USER',
  ROLE: 'ROLE',
  DEPT_LEADER: 'DEPT_LEADER',
  INITIATOR: 'INITIATOR',
} as const
export type AssigneeType = (typeof AssigneeType)[keyof typeof AssigneeType]

/** Dictionary hr_attendance_status */
export const AttendanceStatus = {
  NORMAL: 'NORMAL',
  LATE: 'LATE',
  EARLY: 'EARLY',
  LATE_EARLY: 'LATE_EARLY',
  MISSING: 'MISSING',
} as const
/**
 * LATE_EARLY is a value of its own, which a test for LATE or for EARLY alone doesn't match. Code
 * that looks for late arrivals has to name both LATE and LATE_EARLY.
 */
export type AttendanceStatus = (typeof AttendanceStatus)[keyof typeof AttendanceStatus]

export const AuxItemType = {
  DEPT: 'DEPT',
  CUSTOMER: 'CUSTOMER',
  SUPPLIER: 'SUPPLIER',
  PROJECT: 'PROJECT',
  MATERIAL: 'MATERIAL',
} as const
/**
 * CUSTOMER, SUPPLIER and MATERIAL are in JxcDimension too, DEPT and PROJECT are not, so an item
 * type needs narrowing before it serves as a dimension.
 */
export type AuxItemType = (typeof AuxItemType)[keyof typeof AuxItemType]

export const BalanceDirection = { DEBIT: 'DEBIT', CREDIT: 'CREDIT' } as const
/**
 * Has no value in common with FundFlowDirection, so going from one to the other takes an explicit
 * mapping.
 */
export type BalanceDirection = (typeof BalanceDirection)[keyof typeof BalanceDirection]

/** Dictionary pm_billing_status */
export const BillingStatus = { PLANNED: 'PLANNED', BILLED: 'BILLED' } as const
export type BillingStatus = (typeof BillingStatus)[keyof typeof BillingStatus]

/** Dictionary fin_bill_status */
export const BillSettleStatus = { UNSETTLED: 'UNSETTLED', PARTIAL: 'PARTIAL', SETTLED: 'SETTLED' } as const
/**
 * PARTIAL is also in OrderStatus and KitStatus, each with a dictionary of its own: look up the
 * label by the field's dictionary.
 */
export type BillSettleStatus = (typeof BillSettleStatus)[keyof typeof BillSettleStatus]

/** Dictionary fin_bill_source */
export const BillSourceType = {
  SALES_OUT: 'SALES_OUT',
  SALES_RETURN: 'SALES_RETURN',
  PURCHASE_IN: 'PURCHASE_IN',
  PURCHASE_RETURN: 'PURCHASE_RETURN',
  MANUAL: 'MANUAL',
  PROJECT: 'PROJECT',
  SHIPMENT: 'SHIPMENT',
  TICKET: 'TICKET',
  ASSET: 'ASSET',
  NOTE: 'NOTE',
  QUALITY_CLAIM: 'QUALITY_CLAIM',
  REBATE: 'REBATE',
  OFFSET: 'OFFSET',
  ORDER_ADJUST: 'ORDER_ADJUST',
} as const
/**
 * The four members of TradeKind are all among these, so a trade kind can be passed as a bill's
 * source as it is. The reverse needs narrowing, since MANUAL, for one, isn't a trade kind.
 */
export type BillSourceType = (typeof BillSourceType)[keyof typeof BillSourceType]

/** Texts mes.board.lineState.<member> */
export const BoardLineState = { RUNNING: 'RUNNING', IDLE: 'IDLE', REST: 'REST', FREE: 'FREE' } as const
/**
 * The member goes into the message key as it stands: RUNNING gives mes.board.lineState.RUNNING.
 * Renaming a member means renaming its texts.
 */
export type BoardLineState = (typeof BoardLineState)[keyof typeof BoardLineState]

/** Texts mes.board.opState.<member> */
export const BoardOpState = { DONE: 'DONE', DOING: 'DOING', WAITING: 'WAITING' } as const
export type BoardOpState = (typeof BoardOpState)[keyof typeof BoardOpState]

/** Texts mes.board.orderState.<member> */
export const BoardOrderState = {
  RUNNING: 'RUNNING',
  IDLE: 'IDLE',
  WAITING: 'WAITING',
  TO_STOCK: 'TO_STOCK',
} as const
/**
 * RUNNING and IDLE are in BoardLineState too, with other texts. The key's prefix has to follow the
 * enum: IDLE is mes.board.orderState.IDLE here and mes.board.lineState.IDLE there.
 */
export type BoardOrderState = (typeof BoardOrderState)[keyof typeof BoardOrderState]

/** Dictionary fin_budget_control */
export const BudgetControl = { NONE: 'NONE', WARN: 'WARN', BLOCK: 'BLOCK' } as const
/**
 * NONE is a non-empty string and so counts as true: `if (control)` holds for it as well. Compare
 * with the member instead.
 */
export type BudgetControl = (typeof BudgetControl)[keyof typeof BudgetControl]

/** Dictionary crm_campaign_status */
export const CampaignStatus = {
  PLANNED: 'PLANNED',
  ACTIVE: 'ACTIVE',
  FINISHED: 'FINISHED',
  CANCELED: 'CANCELED',
} as const
/**
 * Differs from TrainingStatus in one member: what is ACTIVE here is ONGOING there.
 */
export type CampaignStatus = (typeof CampaignStatus)[keyof typeof CampaignStatus]

/** Dictionary hr_candidate_stage */
export const CandidateStage = {
  NEW: 'NEW',
  INTERVIEW: 'INTERVIEW',
  OFFER: 'OFFER',
  HIRED: 'HIRED',
  REJECTED: 'REJECTED',
} as const
/**
 * A union has no order. To show the stages in sequence, take Object.values of the constant, which
 * keeps the order they are written in, from NEW to REJECTED.
 */
export type CandidateStage = (typeof CandidateStage)[keyof typeof CandidateStage]

/** Dictionary qms_capa_source */
export const CapaSource = {
  NCR: 'NCR',
  COMPLAINT: 'COMPLAINT',
  INTERNAL: 'INTERNAL',
  AUDIT: 'AUDIT',
} as const
export type CapaSource = (typeof CapaSource)[keyof typeof CapaSource]

/** Dictionary qms_capa_status */
export const CapaStatus = { OPEN: 'OPEN', VERIFYING: 'VERIFYING', CLOSED: 'CLOSED' } as const
/**
 * Something VERIFYING is neither OPEN nor CLOSED, so to find what is unfinished test for `!==
 * CLOSED`.
 */
export type CapaStatus = (typeof CapaStatus)[keyof typeof CapaStatus]

export const CaptchaMode = { OFF: 'OFF', ALWAYS: 'ALWAYS', AFTER_FAILURE: 'AFTER_FAILURE' } as const
/**
 * OFF is a string and counts as true in a condition, so the mode has to be compared with it by
 * name.
 */
export type CaptchaMode = (typeof CaptchaMode)[keyof typeof CaptchaMode]

/** Dictionary fin_claim_status */
export const ClaimStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  PAID: 'PAID',
} as const
/**
 * LoanStatus has these four and CLEARED besides. The claims of QualityClaimStatus are others: they
 * share DRAFT alone with these.
 */
export type ClaimStatus = (typeof ClaimStatus)[keyof typeof ClaimStatus]

/** Texts ai.cleanse.field.<member> */
export const CleanseField = {
  NAME: 'NAME',
  SPEC: 'SPEC',
  CATEGORY: 'CATEGORY',
  UNIT: 'UNIT',
  CONTACT: 'CONTACT',
  ADDRESS: 'ADDRESS',
} as const
/**
 * UNIT, for example, has its text under ai.cleanse.field.UNIT.
 */
export type CleanseField = (typeof CleanseField)[keyof typeof CleanseField]

export const CleanseSuggestionKind = {
  DUPLICATE: 'DUPLICATE',
  NORMALIZE: 'NORMALIZE',
  MISSING: 'MISSING',
} as const
export type CleanseSuggestionKind = (typeof CleanseSuggestionKind)[keyof typeof CleanseSuggestionKind]

export const CleanseSuggestionStatus = { PENDING: 'PENDING', APPLIED: 'APPLIED', IGNORED: 'IGNORED' } as const
export type CleanseSuggestionStatus = (typeof CleanseSuggestionStatus)[keyof typeof CleanseSuggestionStatus]

export const CleanseTaskStatus = {
  RUNNING: 'RUNNING',
  COMPLETED: 'COMPLETED',
  FAILED: 'FAILED',
  CANCELLED: 'CANCELLED',
} as const
/**
 * RUNNING is in WorkflowStatus as well, but that one spells CANCELED with one L, so a helper for
 * both has to name the two spellings.
 */
export type CleanseTaskStatus = (typeof CleanseTaskStatus)[keyof typeof CleanseTaskStatus]

export const CloseCheckLevel = { OK: 'OK', WARN: 'WARN', ERROR: 'ERROR' } as const
/**
 * Strings compare by the alphabet, ERROR before OK before WARN. Finding the worst level therefore
 * takes a ranking of its own; `<` and sort() don't give it.
 */
export type CloseCheckLevel = (typeof CloseCheckLevel)[keyof typeof CloseCheckLevel]

/** Dictionary fin_commission_basis */
export const CommissionBasis = { SALES: 'SALES', PROFIT: 'PROFIT', RECEIPT: 'RECEIPT' } as const
export type CommissionBasis = (typeof CommissionBasis)[keyof typeof CommissionBasis]

export const CommissionSheetStatus = { DRAFT: 'DRAFT', CONFIRMED: 'CONFIRMED' } as const
/**
 * ConsumableStatus and InspectionStatus have the same two values, so the compiler takes any of the
 * three for another. Only the name at the declaration tells them apart.
 */
export type CommissionSheetStatus = (typeof CommissionSheetStatus)[keyof typeof CommissionSheetStatus]

export const ConditionOperator = {
  EQ: 'EQ',
  NE: 'NE',
  GT: 'GT',
  GE: 'GE',
  LT: 'LT',
  LE: 'LE',
  IN: 'IN',
  CONTAINS: 'CONTAINS',
} as const
/**
 * The members are words and not operators: whatever evaluates a condition has to turn each into
 * its comparison, with a case for all eight.
 */
export type ConditionOperator = (typeof ConditionOperator)[keyof typeof ConditionOperator]

export const ConfigValueType = {
  TEXT: 'TEXT',
  TEXTAREA: 'TEXTAREA',
  NUMBER: 'NUMBER',
  BOOL: 'BOOL',
  SELECT: 'SELECT',
  DECIMAL: 'DECIMAL',
  TABLE: 'TABLE',
} as const
/**
 * Against CustomFieldType it adds DECIMAL and TABLE and has no DATE. An editor for both has to
 * cover the members of the two unions together, which are eight.
 */
export type ConfigValueType = (typeof ConfigValueType)[keyof typeof ConfigValueType]

/** Dictionary fin_consumable_status */
export const ConsumableStatus = { DRAFT: 'DRAFT', CONFIRMED: 'CONFIRMED' } as const
export type ConsumableStatus = (typeof ConsumableStatus)[keyof typeof ConsumableStatus]

/** Dictionary scm_contract_type */
export const ContractType = { FRAMEWORK: 'FRAMEWORK', FIXED: 'FIXED' } as const
export type ContractType = (typeof ContractType)[keyof typeof ContractType]

/** Dictionary wms_cost_method */
export const CostMethod = { WEIGHTED: 'WEIGHTED', MOVING: 'MOVING', FIFO: 'FIFO' } as const
export type CostMethod = (typeof CostMethod)[keyof typeof CostMethod]

export const CostRunKind = { RUN: 'RUN', OPENING: 'OPENING' } as const
/**
 * OPENING is a StockInType as well: there it is the type of a stock document, here the kind of a
 * run.
 */
export type CostRunKind = (typeof CostRunKind)[keyof typeof CostRunKind]

export const CubeDateFilter = { DATE: 'DATE', PERIOD: 'PERIOD', SNAPSHOT: 'SNAPSHOT' } as const
export type CubeDateFilter = (typeof CubeDateFilter)[keyof typeof CubeDateFilter]

/** Dictionary scm_channel */
export const CustomerChannel = { DIRECT: 'DIRECT', DEALER: 'DEALER' } as const
/**
 * Both values are in OrderSource too, though with another dictionary, so a channel given as an
 * order's source would compile.
 */
export type CustomerChannel = (typeof CustomerChannel)[keyof typeof CustomerChannel]

/** Dictionary sys_custom_field_type */
export const CustomFieldType = {
  TEXT: 'TEXT',
  TEXTAREA: 'TEXTAREA',
  NUMBER: 'NUMBER',
  DATE: 'DATE',
  SELECT: 'SELECT',
  BOOL: 'BOOL',
} as const
/**
 * FormFieldType has INPUT where this has TEXT, and it has no BOOL. The other four members are the
 * same in both.
 */
export type CustomFieldType = (typeof CustomFieldType)[keyof typeof CustomFieldType]

/** Dictionary scm_delivery_status */
export const DeliveryStatus = {
  PENDING: 'PENDING',
  PICKED: 'PICKED',
  SHIPPED: 'SHIPPED',
  CANCELLED: 'CANCELLED',
} as const
/**
 * PENDING and SHIPPED are shared with ShipmentStatus, PICKED and CANCELLED are not. A delivery's
 * status can't be handed on as a shipment's without narrowing.
 */
export type DeliveryStatus = (typeof DeliveryStatus)[keyof typeof DeliveryStatus]

export const DictKind = { SYSTEM: 'SYSTEM', BUSINESS: 'BUSINESS' } as const
export type DictKind = (typeof DictKind)[keyof typeof DictKind]

/** Dictionary mes_ecn_status */
export const EcnStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  EFFECTIVE: 'EFFECTIVE',
  CANCELLED: 'CANCELLED',
} as const
/**
 * A status holds one value at a time: a change that is EFFECTIVE no longer answers to a test for
 * APPROVED.
 */
export type EcnStatus = (typeof EcnStatus)[keyof typeof EcnStatus]

/** Dictionary hr_change_type */
export const EmployeeChangeType = {
  ENTRY: 'ENTRY',
  REGULAR: 'REGULAR',
  TRANSFER: 'TRANSFER',
  SALARY: 'SALARY',
  LEAVE: 'LEAVE',
} as const
/**
 * LEAVE is in LeaveKind too and REGULAR in EmployeeStatus, each with a different dictionary. A
 * label looked up in the wrong one may be missing or say something else.
 */
export type EmployeeChangeType = (typeof EmployeeChangeType)[keyof typeof EmployeeChangeType]

/** Dictionary hr_emp_status */
export const EmployeeStatus = { PROBATION: 'PROBATION', REGULAR: 'REGULAR', LEFT: 'LEFT' } as const
/**
 * To find everyone who hasn't LEFT, test against that member: REGULAR alone would leave out those
 * on PROBATION.
 */
export type EmployeeStatus = (typeof EmployeeStatus)[keyof typeof EmployeeStatus]

/** Dictionary mes_equipment_status */
export const EquipmentStatus = {
  RUNNING: 'RUNNING',
  IDLE: 'IDLE',
  REPAIR: 'REPAIR',
  SCRAPPED: 'SCRAPPED',
} as const
/**
 * REPAIR is a state here and in MoldStatus, but a type of job in MaintainType.
 */
export type EquipmentStatus = (typeof EquipmentStatus)[keyof typeof EquipmentStatus]

export const EtlTriggerType = { MANUAL: 'MANUAL', SCHEDULE: 'SCHEDULE' } as const
/**
 * JobTriggerType has the same two values in the other order. Order makes no difference to a union,
 * so the types are interchangeable.
 */
export type EtlTriggerType = (typeof EtlTriggerType)[keyof typeof EtlTriggerType]

export const FormFieldType = {
  INPUT: 'INPUT',
  TEXTAREA: 'TEXTAREA',
  NUMBER: 'NUMBER',
  DATE: 'DATE',
  SELECT: 'SELECT',
} as const
/**
 * A plain text field is INPUT here. 'TEXT', which ConfigValueType and CustomFieldType have,
 * doesn't fit this type.
 */
export type FormFieldType = (typeof FormFieldType)[keyof typeof FormFieldType]

export const FundFlowDirection = { IN: 'IN', OUT: 'OUT' } as const
/**
 * Both values are in StockBizType too, so the compiler won't stop a direction of funds that is
 * passed as a stock type.
 */
export type FundFlowDirection = (typeof FundFlowDirection)[keyof typeof FundFlowDirection]

export const FundPlanGranularity = { WEEK: 'WEEK', MONTH: 'MONTH' } as const
export type FundPlanGranularity = (typeof FundPlanGranularity)[keyof typeof FundPlanGranularity]

export const FundPlanSource = {
  AR: 'AR',
  AP: 'AP',
  NOTE_IN: 'NOTE_IN',
  NOTE_OUT: 'NOTE_OUT',
  CLAIM: 'CLAIM',
  PLAN: 'PLAN',
} as const
/**
 * Notes have two codes here, NOTE_IN and NOTE_OUT, where BillSourceType and VoucherSourceType have
 * a single NOTE. Going from these to that one loses the direction.
 */
export type FundPlanSource = (typeof FundPlanSource)[keyof typeof FundPlanSource]

export const GoodsRankBy = { QTY: 'QTY', AMOUNT: 'AMOUNT', PROFIT: 'PROFIT' } as const
export type GoodsRankBy = (typeof GoodsRankBy)[keyof typeof GoodsRankBy]

export const GrossMarginGroup = { MATERIAL: 'MATERIAL', CUSTOMER: 'CUSTOMER', MONTH: 'MONTH' } as const
/**
 * These three are all in JxcDimension, so a grouping can be passed on as a dimension without
 * mapping.
 */
export type GrossMarginGroup = (typeof GrossMarginGroup)[keyof typeof GrossMarginGroup]

/** Dictionary hr_holiday_type */
export const HolidayType = { HOLIDAY: 'HOLIDAY', WORKDAY: 'WORKDAY' } as const
/**
 * WORKDAY is a type as well: that a date has an entry doesn't make it a day off, its type does.
 */
export type HolidayType = (typeof HolidayType)[keyof typeof HolidayType]

/** Dictionary sys_im_platform */
export const ImPlatform = { DINGTALK: 'DINGTALK', WECOM: 'WECOM', FEISHU: 'FEISHU' } as const
export type ImPlatform = (typeof ImPlatform)[keyof typeof ImPlatform]

/** Dictionary scm_inquiry_status */
export const InquiryStatus = { QUOTING: 'QUOTING', FINISHED: 'FINISHED', CLOSED: 'CLOSED' } as const
/**
 * FINISHED and CLOSED are two codes, so to find the inquiries that are over test for `!==
 * QUOTING`, or name both.
 */
export type InquiryStatus = (typeof InquiryStatus)[keyof typeof InquiryStatus]

export const InspectionLevel = {
  S1: 'S1',
  S2: 'S2',
  S3: 'S3',
  S4: 'S4',
  I: 'I',
  II: 'II',
  III: 'III',
} as const
/**
 * Compared as strings, I, II and III come before S1, though they are written after S4. Where the
 * order counts, take the position in Object.values.
 */
export type InspectionLevel = (typeof InspectionLevel)[keyof typeof InspectionLevel]

export const InspectionMethod = { QUALITATIVE: 'QUALITATIVE', QUANTITATIVE: 'QUANTITATIVE' } as const
export type InspectionMethod = (typeof InspectionMethod)[keyof typeof InspectionMethod]

/** Dictionary mes_qc_result */
export const InspectionResult = { PASS: 'PASS', FAIL: 'FAIL', CONCESSION: 'CONCESSION' } as const
/**
 * CONCESSION is neither of the other two, so `!== PASS` isn't the same as `=== FAIL`.
 */
export type InspectionResult = (typeof InspectionResult)[keyof typeof InspectionResult]

export const InspectionStatus = { DRAFT: 'DRAFT', CONFIRMED: 'CONFIRMED' } as const
/**
 * Tells how far the document is; the outcome is in InspectionResult, and neither member here says
 * anything of it.
 */
export type InspectionStatus = (typeof InspectionStatus)[keyof typeof InspectionStatus]

/** Dictionary mes_qc_type */
export const InspectionType = { IQC: 'IQC', IPQC: 'IPQC', FQC: 'FQC', FAI: 'FAI' } as const
export type InspectionType = (typeof InspectionType)[keyof typeof InspectionType]

export const InterviewMethod = { ONSITE: 'ONSITE', VIDEO: 'VIDEO', PHONE: 'PHONE' } as const
export type InterviewMethod = (typeof InterviewMethod)[keyof typeof InterviewMethod]

/** Dictionary hr_interview_result */
export const InterviewResult = { PENDING: 'PENDING', PASS: 'PASS', FAIL: 'FAIL' } as const
/**
 * PENDING counts as a value, so `!== FAIL` holds for an interview that has no outcome yet. Test
 * for PASS to find those who got through.
 */
export type InterviewResult = (typeof InterviewResult)[keyof typeof InterviewResult]

export const InvoiceKind = { OUTPUT: 'OUTPUT', INPUT: 'INPUT' } as const
/**
 * INPUT is the same string as FormFieldType.INPUT. Take the constant that belongs to the field, or
 * a search for its uses misleads.
 */
export type InvoiceKind = (typeof InvoiceKind)[keyof typeof InvoiceKind]

export const InvoiceSource = { MANUAL: 'MANUAL', XML: 'XML', EXCEL: 'EXCEL' } as const
/**
 * MANUAL recurs in OrderSource, BillSourceType, WorkOrderSource and others. A variable typed with
 * the wrong one goes unnoticed for this member and fails first at XML or EXCEL.
 */
export type InvoiceSource = (typeof InvoiceSource)[keyof typeof InvoiceSource]

export const InvoiceStatus = { VALID: 'VALID', VOID: 'VOID' } as const
export type InvoiceStatus = (typeof InvoiceStatus)[keyof typeof InvoiceStatus]

/** Dictionary fin_invoice_type */
export const InvoiceType = {
  SPECIAL: 'SPECIAL',
  NORMAL: 'NORMAL',
  E_SPECIAL: 'E_SPECIAL',
  E_NORMAL: 'E_NORMAL',
} as const
/**
 * The E_ members are values of their own: code that treats special invoices alike has to test for
 * SPECIAL and E_SPECIAL, and likewise for the normal ones.
 */
export type InvoiceType = (typeof InvoiceType)[keyof typeof InvoiceType]

export const JobRunStatus = { SUCCESS: 'SUCCESS', FAILED: 'FAILED' } as const
/**
 * Has no member for a run under way, as CleanseTaskStatus has with RUNNING. Success is SUCCESS
 * here, neither DONE nor COMPLETED.
 */
export type JobRunStatus = (typeof JobRunStatus)[keyof typeof JobRunStatus]

export const JobTriggerType = { SCHEDULE: 'SCHEDULE', MANUAL: 'MANUAL' } as const
export type JobTriggerType = (typeof JobTriggerType)[keyof typeof JobTriggerType]

export const JxcDimension = {
  CATEGORY: 'CATEGORY',
  BRAND: 'BRAND',
  REGION: 'REGION',
  CUSTOMER: 'CUSTOMER',
  SALESMAN: 'SALESMAN',
  SUPPLIER: 'SUPPLIER',
  MATERIAL: 'MATERIAL',
  DAY: 'DAY',
  MONTH: 'MONTH',
} as const
/**
 * DAY and MONTH stand beside CUSTOMER or BRAND, so code that takes a dimension's value for a
 * record to look up has to set these two apart.
 */
export type JxcDimension = (typeof JxcDimension)[keyof typeof JxcDimension]

/** Dictionary mes_kit_status */
export const KitStatus = {
  COMPLETE: 'COMPLETE',
  PARTIAL: 'PARTIAL',
  SHORT: 'SHORT',
  ISSUED: 'ISSUED',
} as const
/**
 * COMPLETE is written without a D, while OrderStatus and WorkOrderStatus have COMPLETED. Comparing
 * a kit's status with theirs doesn't compile.
 */
export type KitStatus = (typeof KitStatus)[keyof typeof KitStatus]

/** Dictionary hr_contract_status */
export const LaborContractStatus = {
  ACTIVE: 'ACTIVE',
  EXPIRED: 'EXPIRED',
  RENEWED: 'RENEWED',
  TERMINATED: 'TERMINATED',
} as const
/**
 * ACTIVE is in PurchaseContractStatus and SalesContractStatus too. The dictionaries differ in more
 * than the prefix's look: hr_contract_status belongs to this one.
 */
export type LaborContractStatus = (typeof LaborContractStatus)[keyof typeof LaborContractStatus]

/** Dictionary crm_lead_status */
export const LeadStatus = {
  NEW: 'NEW',
  FOLLOWING: 'FOLLOWING',
  CONVERTED: 'CONVERTED',
  INVALID: 'INVALID',
} as const
export type LeadStatus = (typeof LeadStatus)[keyof typeof LeadStatus]

/** Dictionary hr_leave_kind */
export const LeaveKind = { LEAVE: 'LEAVE', OVERTIME: 'OVERTIME' } as const
/**
 * OVERTIME is a kind beside LEAVE, so what carries this type isn't an absence in every case: sums
 * have to look at the kind.
 */
export type LeaveKind = (typeof LeaveKind)[keyof typeof LeaveKind]

/** Dictionary hr_leave_status */
export const LeaveStatus = {
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  REJECTED: 'REJECTED',
  CANCELED: 'CANCELED',
} as const
/**
 * Has no DRAFT, unlike ClaimStatus or LoanStatus. All four values fit ApprovalStatus, which has
 * DONE besides.
 */
export type LeaveStatus = (typeof LeaveStatus)[keyof typeof LeaveStatus]

export const LedgerRowKind = { OPEN: 'OPEN', ENTRY: 'ENTRY', DAY: 'DAY', TOTAL: 'TOTAL' } as const
/**
 * DAY and TOTAL are rows beside ENTRY, so code that counts or adds up rows has to look at the
 * kind. OPEN is a kind of row here and a state in PeriodStatus.
 */
export type LedgerRowKind = (typeof LedgerRowKind)[keyof typeof LedgerRowKind]

export const LoanRepayMethod = { CASH: 'CASH', CLAIM: 'CLAIM' } as const
export type LoanRepayMethod = (typeof LoanRepayMethod)[keyof typeof LoanRepayMethod]

/** Dictionary fin_loan_status */
export const LoanStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  PAID: 'PAID',
  CLEARED: 'CLEARED',
} as const
/**
 * PAID and CLEARED are two codes: a loan that is CLEARED no longer answers to a test for PAID.
 */
export type LoanStatus = (typeof LoanStatus)[keyof typeof LoanStatus]

/** Dictionary wms_location_type */
export const LocationType = {
  STORAGE: 'STORAGE',
  PICK: 'PICK',
  RECEIVE: 'RECEIVE',
  SHIP: 'SHIP',
  DEFECT: 'DEFECT',
} as const
/**
 * DEFECT is in WarehouseType too. One is about the location and the other about the warehouse, so
 * a check of one doesn't replace the other.
 */
export type LocationType = (typeof LocationType)[keyof typeof LocationType]

/** Dictionary mes_maintain_status */
export const MaintainStatus = { PENDING: 'PENDING', IN_PROGRESS: 'IN_PROGRESS', DONE: 'DONE' } as const
/**
 * Work under way is IN_PROGRESS here, DOING in ProjectTaskStatus and PROCESSING in TicketStatus; a
 * helper for all has to know the three words.
 */
export type MaintainStatus = (typeof MaintainStatus)[keyof typeof MaintainStatus]

/** Dictionary mes_maintain_type */
export const MaintainType = { REPAIR: 'REPAIR', MAINTAIN: 'MAINTAIN' } as const
export type MaintainType = (typeof MaintainType)[keyof typeof MaintainType]

export const MeasureFormat = {
  MONEY: 'MONEY',
  QTY: 'QTY',
  COUNT: 'COUNT',
  PERCENT: 'PERCENT',
  PRICE: 'PRICE',
} as const
/**
 * MONEY and PRICE are separate codes, as are QTY and COUNT, so a formatter needs a case for each
 * of the five.
 */
export type MeasureFormat = (typeof MeasureFormat)[keyof typeof MeasureFormat]

/** Dictionary sys_menu_type */
export const MenuType = { M: 'M', C: 'C', F: 'F' } as const
/**
 * With codes this short a literal says little and fits elsewhere: 'C' is in SupplierLevel as well.
 * Write the constant, so that uses can be found.
 */
export type MenuType = (typeof MenuType)[keyof typeof MenuType]

/** Dictionary mes_mold_status */
export const MoldStatus = {
  AVAILABLE: 'AVAILABLE',
  IN_USE: 'IN_USE',
  REPAIR: 'REPAIR',
  SCRAPPED: 'SCRAPPED',
} as const
export type MoldStatus = (typeof MoldStatus)[keyof typeof MoldStatus]

/** Texts mes.mrp.status.<member> */
export const MrpResultStatus = { NEW: 'NEW', RELEASED: 'RELEASED', NONE: 'NONE', EXPIRED: 'EXPIRED' } as const
/**
 * NONE is a string and counts as true, unlike null. The text of EXPIRED, for example, is under
 * mes.mrp.status.EXPIRED.
 */
export type MrpResultStatus = (typeof MrpResultStatus)[keyof typeof MrpResultStatus]

/** Dictionary qms_disposition */
export const NcrDisposition = {
  RETURN: 'RETURN',
  REWORK: 'REWORK',
  SCRAP: 'SCRAP',
  CONCESSION: 'CONCESSION',
  SORT: 'SORT',
} as const
/**
 * REWORK is in WorkOrderSource and WorkOrderType too, RETURN and SCRAP are in WoDocKind. SORT and
 * CONCESSION have no counterpart in these, so a disposition can't be passed on unchecked.
 */
export type NcrDisposition = (typeof NcrDisposition)[keyof typeof NcrDisposition]

/** Dictionary qms_ncr_source */
export const NcrSource = {
  INSPECTION: 'INSPECTION',
  PRODUCTION: 'PRODUCTION',
  CUSTOMER: 'CUSTOMER',
  OTHER: 'OTHER',
} as const
export type NcrSource = (typeof NcrSource)[keyof typeof NcrSource]

/** Dictionary qms_ncr_status */
export const NcrStatus = {
  OPEN: 'OPEN',
  APPROVING: 'APPROVING',
  DONE: 'DONE',
  CANCELLED: 'CANCELLED',
} as const
/**
 * What is finished is DONE here and CLOSED in CapaStatus; OPEN is the only value the two share.
 */
export type NcrStatus = (typeof NcrStatus)[keyof typeof NcrStatus]

/** Dictionary fin_note_action */
export const NoteAction = {
  RECEIVE: 'RECEIVE',
  ENDORSE: 'ENDORSE',
  DISCOUNT: 'DISCOUNT',
  COLLECT: 'COLLECT',
  DISHONOR: 'DISHONOR',
  ISSUE: 'ISSUE',
  PAY: 'PAY',
} as const
/**
 * No action equals a NoteStatus, and the status can't be formed from it: adding ED works for
 * COLLECT, but PAY leads to PAID. A mapping has to be written out.
 */
export type NoteAction = (typeof NoteAction)[keyof typeof NoteAction]

export const NoteKind = { RECEIVABLE: 'RECEIVABLE', PAYABLE: 'PAYABLE' } as const
/**
 * Shares no value with ArApKind, so a note's kind needs a mapping before it can serve as one.
 */
export type NoteKind = (typeof NoteKind)[keyof typeof NoteKind]

/** Dictionary fin_note_status */
export const NoteStatus = {
  HELD: 'HELD',
  ENDORSING: 'ENDORSING',
  ENDORSED: 'ENDORSED',
  DISCOUNTED: 'DISCOUNTED',
  COLLECTED: 'COLLECTED',
  DISHONORED: 'DISHONORED',
  ISSUING: 'ISSUING',
  ISSUED: 'ISSUED',
  PAID: 'PAID',
  CANCELLED: 'CANCELLED',
} as const
/**
 * ENDORSING and ISSUING stand beside ENDORSED and ISSUED. A test for the finished form leaves out
 * notes that are still on the way there.
 */
export type NoteStatus = (typeof NoteStatus)[keyof typeof NoteStatus]

/** Dictionary fin_note_type */
export const NoteType = { BANK: 'BANK', COMMERCIAL: 'COMMERCIAL' } as const
export type NoteType = (typeof NoteType)[keyof typeof NoteType]

/** Dictionary fin_offset_status */
export const OffsetStatus = { DRAFT: 'DRAFT', REVIEWED: 'REVIEWED' } as const
/**
 * What has been checked is REVIEWED here, CONFIRMED in CommissionSheetStatus and AUDITED in
 * VoucherStatus; DRAFT is the value they share.
 */
export type OffsetStatus = (typeof OffsetStatus)[keyof typeof OffsetStatus]

/** Dictionary crm_opp_stage */
export const OpportunityStage = {
  INITIAL: 'INITIAL',
  NEEDS: 'NEEDS',
  PROPOSAL: 'PROPOSAL',
  NEGOTIATION: 'NEGOTIATION',
  WON: 'WON',
  LOST: 'LOST',
} as const
/**
 * WON and LOST are stages like the rest, so a list of opportunities still in progress has to rule
 * out both.
 */
export type OpportunityStage = (typeof OpportunityStage)[keyof typeof OpportunityStage]

export const OrderChangeAction = { ADD: 'ADD', MODIFY: 'MODIFY', REMOVE: 'REMOVE' } as const
export type OrderChangeAction = (typeof OrderChangeAction)[keyof typeof OrderChangeAction]

/** Dictionary scm_change_status */
export const OrderChangeStatus = {
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  REJECTED: 'REJECTED',
} as const
/**
 * These three values are all in LeaveStatus and ApprovalStatus, so a helper typed with either
 * takes them. The reverse fails at CANCELED.
 */
export type OrderChangeStatus = (typeof OrderChangeStatus)[keyof typeof OrderChangeStatus]

/** Dictionary scm_order_source */
export const OrderSource = {
  MANUAL: 'MANUAL',
  MRP: 'MRP',
  KIT: 'KIT',
  CRM: 'CRM',
  REQUISITION: 'REQUISITION',
  INQUIRY: 'INQUIRY',
  QUOTATION: 'QUOTATION',
  CONSIGN: 'CONSIGN',
  TENDER: 'TENDER',
  DEALER: 'DEALER',
  IMPORT: 'IMPORT',
  DIRECT: 'DIRECT',
} as const
/**
 * MANUAL, MRP and KIT are shared with WorkOrderSource; the others are not, so the two sources need
 * separate label maps.
 */
export type OrderSource = (typeof OrderSource)[keyof typeof OrderSource]

/** Dictionary scm_order_status */
export const OrderStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  PARTIAL: 'PARTIAL',
  COMPLETED: 'COMPLETED',
  CLOSED: 'CLOSED',
} as const
/**
 * PARTIAL is a status of its own and not a mark on top of APPROVED: a filter for APPROVED alone
 * leaves those orders out.
 */
export type OrderStatus = (typeof OrderStatus)[keyof typeof OrderStatus]

/** Dictionary hr_overtime_comp */
export const OvertimeComp = { PAY: 'PAY', TO_LEAVE: 'TO_LEAVE' } as const
export type OvertimeComp = (typeof OvertimeComp)[keyof typeof OvertimeComp]

export const PartnerStatementDocKind = { BILL: 'BILL', SETTLEMENT: 'SETTLEMENT', ADVANCE: 'ADVANCE' } as const
export type PartnerStatementDocKind = (typeof PartnerStatementDocKind)[keyof typeof PartnerStatementDocKind]

/** Dictionary hr_payroll_status */
export const PayrollStatus = {
  DRAFT: 'DRAFT',
  CONFIRMED: 'CONFIRMED',
  PAID: 'PAID',
  APPROVING: 'APPROVING',
} as const
/**
 * The order above is no sequence of steps: APPROVING stands after PAID. A progress display needs
 * its own order and can't take Object.values.
 */
export type PayrollStatus = (typeof PayrollStatus)[keyof typeof PayrollStatus]

export const PerfPeriodType = { MONTH: 'MONTH', QUARTER: 'QUARTER', YEAR: 'YEAR' } as const
/**
 * AiReportPeriod shares MONTH alone: it has WEEK, but neither QUARTER nor YEAR.
 */
export type PerfPeriodType = (typeof PerfPeriodType)[keyof typeof PerfPeriodType]

/** Dictionary hr_perf_status */
export const PerfStatus = { DRAFT: 'DRAFT', SCORING: 'SCORING', FINISHED: 'FINISHED' } as const
/**
 * Shares no value with AppraisalStatus, so the two can't be confused without a compile error.
 */
export type PerfStatus = (typeof PerfStatus)[keyof typeof PerfStatus]

export const PeriodStatus = { OPEN: 'OPEN', CLOSED: 'CLOSED' } as const
export type PeriodStatus = (typeof PeriodStatus)[keyof typeof PeriodStatus]

/** Dictionary scm_price_control_mode */
export const PriceControlMode = { WARN: 'WARN', BLOCK: 'BLOCK' } as const
/**
 * BudgetControl has NONE as well, so a mode from here fits there, while one from there must rule
 * out NONE first.
 */
export type PriceControlMode = (typeof PriceControlMode)[keyof typeof PriceControlMode]

export const PriceSource = {
  CUSTOMER_PRICE: 'CUSTOMER_PRICE',
  PRICE_LIST: 'PRICE_LIST',
  PRICE_LEVEL: 'PRICE_LEVEL',
  RETAIL: 'RETAIL',
  CONTRACT_PRICE: 'CONTRACT_PRICE',
  SUPPLIER_PRICE: 'SUPPLIER_PRICE',
  LAST_PRICE: 'LAST_PRICE',
  REF_COST: 'REF_COST',
} as const
/**
 * Nothing here ranks the sources: the order they are written in is no rule for which price wins.
 */
export type PriceSource = (typeof PriceSource)[keyof typeof PriceSource]

export const ProductionPlanSource = { MANUAL: 'MANUAL', SALES: 'SALES' } as const
export type ProductionPlanSource = (typeof ProductionPlanSource)[keyof typeof ProductionPlanSource]

/** Dictionary mes_plan_status */
export const ProductionPlanStatus = { DRAFT: 'DRAFT', CONFIRMED: 'CONFIRMED', CLOSED: 'CLOSED' } as const
export type ProductionPlanStatus = (typeof ProductionPlanStatus)[keyof typeof ProductionPlanStatus]

export const ProjectCostSource = { MANUAL: 'MANUAL', ISSUE: 'ISSUE' } as const
/**
 * ISSUE is a source here, an act on a note in NoteAction and a kind of document in WoDocKind, all
 * with the same string.
 */
export type ProjectCostSource = (typeof ProjectCostSource)[keyof typeof ProjectCostSource]

/** Dictionary pm_cost_type */
export const ProjectCostType = {
  LABOR: 'LABOR',
  MATERIAL: 'MATERIAL',
  TRAVEL: 'TRAVEL',
  OUTSOURCE: 'OUTSOURCE',
  EQUIPMENT: 'EQUIPMENT',
  OTHER: 'OTHER',
} as const
export type ProjectCostType = (typeof ProjectCostType)[keyof typeof ProjectCostType]

/** Dictionary pm_project_status */
export const ProjectStatus = {
  PLANNING: 'PLANNING',
  ACTIVE: 'ACTIVE',
  SUSPENDED: 'SUSPENDED',
  FINISHED: 'FINISHED',
  CLOSED: 'CLOSED',
  APPROVING: 'APPROVING',
} as const
/**
 * APPROVING stands last, after CLOSED, so the position of a member doesn't tell how far a project
 * is. FINISHED and CLOSED are separate codes.
 */
export type ProjectStatus = (typeof ProjectStatus)[keyof typeof ProjectStatus]

/** Dictionary pm_task_status */
export const ProjectTaskStatus = { TODO: 'TODO', DOING: 'DOING', DONE: 'DONE' } as const
export type ProjectTaskStatus = (typeof ProjectTaskStatus)[keyof typeof ProjectTaskStatus]

/** Dictionary scm_promo_type */
export const PromotionType = { DISCOUNT: 'DISCOUNT', REDUCE: 'REDUCE', GIFT: 'GIFT' } as const
/**
 * DISCOUNT is also a NoteAction, where it is done to a note; the equal string is no link between
 * the two.
 */
export type PromotionType = (typeof PromotionType)[keyof typeof PromotionType]

export const PunchSource = { CLOCK: 'CLOCK', MANUAL: 'MANUAL' } as const
export type PunchSource = (typeof PunchSource)[keyof typeof PunchSource]

/** Dictionary scm_contract_status */
export const PurchaseContractStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  COMPANY_SIGN: 'COMPANY_SIGN',
  PARTY_SIGN: 'PARTY_SIGN',
  ACTIVE: 'ACTIVE',
  CLOSED: 'CLOSED',
} as const
/**
 * All six values are in SalesContractStatus. The dictionaries differ by their prefix alone, scm_
 * here and crm_ there, so a mix-up is easily overlooked.
 */
export type PurchaseContractStatus = (typeof PurchaseContractStatus)[keyof typeof PurchaseContractStatus]

/** Dictionary qms_claim_status */
export const QualityClaimStatus = { DRAFT: 'DRAFT', CONFIRMED: 'CONFIRMED', CANCELLED: 'CANCELLED' } as const
export type QualityClaimStatus = (typeof QualityClaimStatus)[keyof typeof QualityClaimStatus]

/** Dictionary scm_quotation_status */
export const QuotationStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  ORDERED: 'ORDERED',
  LOST: 'LOST',
} as const
/**
 * The first four values are the same as in RequisitionStatus; the last is LOST here and CLOSED
 * there.
 */
export type QuotationStatus = (typeof QuotationStatus)[keyof typeof QuotationStatus]

/** Dictionary scm_rebate_settle */
export const RebateSettleMode = { CREDIT_NOTE: 'CREDIT_NOTE', NEXT_ORDER: 'NEXT_ORDER' } as const
export type RebateSettleMode = (typeof RebateSettleMode)[keyof typeof RebateSettleMode]

/** Dictionary scm_rebate_status */
export const RebateStatus = { ACTIVE: 'ACTIVE', SETTLED: 'SETTLED' } as const
export type RebateStatus = (typeof RebateStatus)[keyof typeof RebateStatus]

/** Dictionary hr_recruit_status */
export const RecruitStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  OPEN: 'OPEN',
  CLOSED: 'CLOSED',
} as const
/**
 * Has APPROVING but no APPROVED, so a shared check for APPROVED finds nothing here; OPEN is the
 * code written next.
 */
export type RecruitStatus = (typeof RecruitStatus)[keyof typeof RecruitStatus]

/** Dictionary scm_requisition_status */
export const RequisitionStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  ORDERED: 'ORDERED',
  CLOSED: 'CLOSED',
} as const
export type RequisitionStatus = (typeof RequisitionStatus)[keyof typeof RequisitionStatus]

export const ReservationSourceType = { SALES: 'SALES' } as const
/**
 * With a single member the type is just the literal 'SALES'. The derived form is kept so that a
 * second member widens it without a change here.
 */
export type ReservationSourceType = (typeof ReservationSourceType)[keyof typeof ReservationSourceType]

export const RfmSegment = {
  IMPORTANT_VALUE: 'IMPORTANT_VALUE',
  IMPORTANT_DEVELOP: 'IMPORTANT_DEVELOP',
  IMPORTANT_KEEP: 'IMPORTANT_KEEP',
  IMPORTANT_RETAIN: 'IMPORTANT_RETAIN',
  GENERAL_VALUE: 'GENERAL_VALUE',
  GENERAL_DEVELOP: 'GENERAL_DEVELOP',
  GENERAL_KEEP: 'GENERAL_KEEP',
  GENERAL_RETAIN: 'GENERAL_RETAIN',
} as const
/**
 * Two prefixes by four endings make the eight codes. Selecting all important customers takes the
 * four IMPORTANT_ members, as there is no code for the prefix alone.
 */
export type RfmSegment = (typeof RfmSegment)[keyof typeof RfmSegment]

/** Dictionary crm_contract_status */
export const SalesContractStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  COMPANY_SIGN: 'COMPANY_SIGN',
  PARTY_SIGN: 'PARTY_SIGN',
  ACTIVE: 'ACTIVE',
  COMPLETED: 'COMPLETED',
  TERMINATED: 'TERMINATED',
  CLOSED: 'CLOSED',
} as const
/**
 * Has COMPLETED and TERMINATED beyond PurchaseContractStatus, so a helper typed for purchase
 * contracts doesn't take this one. Both are separate from CLOSED.
 */
export type SalesContractStatus = (typeof SalesContractStatus)[keyof typeof SalesContractStatus]

/** Dictionary qms_sampling_mode */
export const SamplingMode = { FULL: 'FULL', FIXED: 'FIXED', AQL: 'AQL' } as const
export type SamplingMode = (typeof SamplingMode)[keyof typeof SamplingMode]

/** Texts mes.board.risk.<member> */
export const ScheduleRisk = {
  ON_TIME: 'ON_TIME',
  AT_RISK: 'AT_RISK',
  OVERDUE: 'OVERDUE',
  UNKNOWN: 'UNKNOWN',
} as const
/**
 * UNKNOWN is a member, so `!== ON_TIME` holds for it too and would count it among the orders in
 * trouble.
 */
export type ScheduleRisk = (typeof ScheduleRisk)[keyof typeof ScheduleRisk]

/** Texts screen.screens.<member in lower case> */
export const ScreenKey = {
  FACTORY: 'FACTORY',
  PROGRESS: 'PROGRESS',
  WAREHOUSE: 'WAREHOUSE',
  SALES: 'SALES',
  QUALITY: 'QUALITY',
} as const
/**
 * The key takes the value in lower case: FACTORY gives screen.screens.factory. The other enums
 * with message keys use the member unchanged, so a shared helper has to treat this one apart.
 */
export type ScreenKey = (typeof ScreenKey)[keyof typeof ScreenKey]

/** Dictionary wms_serial_status */
export const SerialStatus = { IN_STOCK: 'IN_STOCK', OUT: 'OUT' } as const
/**
 * OUT is in StockBizType as well, IN_STOCK is not: it is a state of the serial number and no
 * direction.
 */
export type SerialStatus = (typeof SerialStatus)[keyof typeof SerialStatus]

/** Dictionary scm_shipment_status */
export const ShipmentStatus = {
  PENDING: 'PENDING',
  SHIPPED: 'SHIPPED',
  SIGNED: 'SIGNED',
  EXCEPTION: 'EXCEPTION',
} as const
/**
 * A shipment that is SIGNED no longer answers to a test for SHIPPED, so code asking whether it has
 * left needs to name both.
 */
export type ShipmentStatus = (typeof ShipmentStatus)[keyof typeof ShipmentStatus]

export const SpcChartType = { I_MR: 'I_MR', XBAR_R: 'XBAR_R', XBAR_S: 'XBAR_S' } as const
/**
 * The underscore belongs to the code. A title such as I-MR has to be given separately.
 */
export type SpcChartType = (typeof SpcChartType)[keyof typeof SpcChartType]

/** Dictionary fin_statement_status */
export const StatementStatus = {
  DRAFT: 'DRAFT',
  SENT: 'SENT',
  CONFIRMED: 'CONFIRMED',
  DISPUTED: 'DISPUTED',
} as const
export type StatementStatus = (typeof StatementStatus)[keyof typeof StatementStatus]

/** Dictionary fin_std_cost_status */
export const StdCostStatus = { DRAFT: 'DRAFT', RELEASED: 'RELEASED' } as const
/**
 * Both values are in WorkOrderStatus and TechDocStatus too, so a status from here would be
 * accepted for either.
 */
export type StdCostStatus = (typeof StdCostStatus)[keyof typeof StdCostStatus]

/** Dictionary wms_biz_type */
export const StockBizType = { IN: 'IN', OUT: 'OUT', TRANSFER: 'TRANSFER', CHECK: 'CHECK' } as const
/**
 * The finer types are in StockInType and StockOutType. None of their members occurs here, so the
 * compiler keeps the two levels apart.
 */
export type StockBizType = (typeof StockBizType)[keyof typeof StockBizType]

/** Dictionary wms_doc_status */
export const StockDocStatus = {
  DRAFT: 'DRAFT',
  TRANSIT: 'TRANSIT',
  APPROVING: 'APPROVING',
  DONE: 'DONE',
} as const
/**
 * TRANSIT is neither DRAFT nor DONE, so a test for one of these doesn't stand for the opposite of
 * the other.
 */
export type StockDocStatus = (typeof StockDocStatus)[keyof typeof StockDocStatus]

/** Dictionary wms_hold_status */
export const StockHoldStatus = {
  PENDING: 'PENDING',
  REJECTED: 'REJECTED',
  RELEASED: 'RELEASED',
  RETURNED: 'RETURNED',
} as const
/**
 * RELEASED and PENDING occur in other statuses as well, such as WorkOrderStatus and
 * MaintainStatus. Here they are about a hold.
 */
export type StockHoldStatus = (typeof StockHoldStatus)[keyof typeof StockHoldStatus]

/** Dictionary wms_in_type */
export const StockInType = {
  PURCHASE: 'PURCHASE',
  PRODUCTION: 'PRODUCTION',
  SALES_RETURN: 'SALES_RETURN',
  OTHER: 'OTHER',
  PRODUCTION_RETURN: 'PRODUCTION_RETURN',
  OUTSOURCE_RETURN: 'OUTSOURCE_RETURN',
  SCRAP_IN: 'SCRAP_IN',
  CONSIGN_IN: 'CONSIGN_IN',
  OPENING: 'OPENING',
  ASSEMBLY: 'ASSEMBLY',
} as const
/**
 * Goods that customers return come in, so SALES_RETURN is here, while PURCHASE_RETURN is in
 * StockOutType. TradeKind has both.
 */
export type StockInType = (typeof StockInType)[keyof typeof StockInType]

/** Dictionary wms_out_type */
export const StockOutType = {
  SALES: 'SALES',
  PRODUCTION: 'PRODUCTION',
  PURCHASE_RETURN: 'PURCHASE_RETURN',
  OTHER: 'OTHER',
  PROJECT: 'PROJECT',
  OUTSOURCE: 'OUTSOURCE',
  SERVICE: 'SERVICE',
  SCRAP: 'SCRAP',
  CONSIGN: 'CONSIGN',
  CONSUME: 'CONSUME',
  ASSEMBLY: 'ASSEMBLY',
} as const
/**
 * The names don't mirror StockInType by a rule: CONSIGN faces CONSIGN_IN, and SCRAP faces
 * SCRAP_IN, but PRODUCTION, OTHER and ASSEMBLY are the same in both.
 */
export type StockOutType = (typeof StockOutType)[keyof typeof StockOutType]

/** Dictionary mes_supplement_status */
export const SupplementStatus = {
  APPROVING: 'APPROVING',
  APPROVED: 'APPROVED',
  DONE: 'DONE',
  REJECTED: 'REJECTED',
  CANCELED: 'CANCELED',
} as const
/**
 * Has the same five values as ApprovalStatus, so the types are interchangeable, but its labels are
 * in mes_supplement_status and not in sys_approve_status.
 */
export type SupplementStatus = (typeof SupplementStatus)[keyof typeof SupplementStatus]

/** Dictionary scm_supplier_confirm */
export const SupplierConfirm = { ACCEPTED: 'ACCEPTED', REJECTED: 'REJECTED' } as const
/**
 * There is no member for an order still unanswered, so a field that may be so needs null or
 * undefined beside this type.
 */
export type SupplierConfirm = (typeof SupplierConfirm)[keyof typeof SupplierConfirm]

/** Dictionary scm_supplier_level */
export const SupplierLevel = { A: 'A', B: 'B', C: 'C', D: 'D' } as const
export type SupplierLevel = (typeof SupplierLevel)[keyof typeof SupplierLevel]

/** Dictionary mes_supply_type */
export const SupplyType = { MAKE: 'MAKE', BUY: 'BUY', OUTSOURCE: 'OUTSOURCE', PHANTOM: 'PHANTOM' } as const
/**
 * OUTSOURCE is also a StockOutType and a ProjectCostType; here it tells how a material is
 * supplied.
 */
export type SupplyType = (typeof SupplyType)[keyof typeof SupplyType]

/** Dictionary mes_doc_status */
export const TechDocStatus = { DRAFT: 'DRAFT', RELEASED: 'RELEASED', OBSOLETE: 'OBSOLETE' } as const
/**
 * The dictionary's name differs from that of StockDocStatus by its prefix, and DRAFT is in both
 * enums. A mix-up may go unseen until another status turns up.
 */
export type TechDocStatus = (typeof TechDocStatus)[keyof typeof TechDocStatus]

export const TenderAwardTarget = { CONTRACT: 'CONTRACT', ORDER: 'ORDER', NONE: 'NONE' } as const
/**
 * NONE counts as true in a condition, so compare with it before creating anything from the target.
 */
export type TenderAwardTarget = (typeof TenderAwardTarget)[keyof typeof TenderAwardTarget]

/** Dictionary scm_tender_status */
export const TenderStatus = {
  DRAFT: 'DRAFT',
  BIDDING: 'BIDDING',
  OPENED: 'OPENED',
  AWARDED: 'AWARDED',
  CANCELLED: 'CANCELLED',
} as const
/**
 * OPENED is not the OPEN of TicketStatus or RecruitStatus, and comparing a tender's status with
 * theirs doesn't compile.
 */
export type TenderStatus = (typeof TenderStatus)[keyof typeof TenderStatus]

/** Dictionary crm_ticket_status */
export const TicketStatus = {
  OPEN: 'OPEN',
  PROCESSING: 'PROCESSING',
  RESOLVED: 'RESOLVED',
  CLOSED: 'CLOSED',
} as const
/**
 * RESOLVED and CLOSED are two codes: a list of tickets that still need work has to rule out both.
 */
export type TicketStatus = (typeof TicketStatus)[keyof typeof TicketStatus]

/** Dictionary pm_timesheet_status */
export const TimesheetStatus = { SUBMITTED: 'SUBMITTED', APPROVED: 'APPROVED', REJECTED: 'REJECTED' } as const
/**
 * What awaits a decision is SUBMITTED here, not APPROVING as in LeaveStatus. The other two values
 * are in both.
 */
export type TimesheetStatus = (typeof TimesheetStatus)[keyof typeof TimesheetStatus]

/** Dictionary scm_trade_kind */
export const TradeKind = {
  PURCHASE_IN: 'PURCHASE_IN',
  PURCHASE_RETURN: 'PURCHASE_RETURN',
  SALES_OUT: 'SALES_OUT',
  SALES_RETURN: 'SALES_RETURN',
} as const
export type TradeKind = (typeof TradeKind)[keyof typeof TradeKind]

export const TradeSide = { PURCHASE: 'PURCHASE', SALES: 'SALES' } as const
/**
 * A TradeKind begins with its side: SALES_RETURN up to the first underscore is SALES. Cut out by
 * split('_'), it is a plain string to TypeScript and needs a check or a cast.
 */
export type TradeSide = (typeof TradeSide)[keyof typeof TradeSide]

/** Dictionary hr_training_status */
export const TrainingStatus = {
  PLANNED: 'PLANNED',
  ONGOING: 'ONGOING',
  FINISHED: 'FINISHED',
  CANCELED: 'CANCELED',
} as const
export type TrainingStatus = (typeof TrainingStatus)[keyof typeof TrainingStatus]

/** Dictionary fin_voucher_source */
export const VoucherSourceType = {
  MANUAL: 'MANUAL',
  AR: 'AR',
  AP: 'AP',
  RECEIPT: 'RECEIPT',
  PAYMENT: 'PAYMENT',
  DEPRECIATION: 'DEPRECIATION',
  ASSET: 'ASSET',
  COST: 'COST',
  CLOSE: 'CLOSE',
  SALARY: 'SALARY',
  PROJECT: 'PROJECT',
  EXPENSE: 'EXPENSE',
  ADVANCE: 'ADVANCE',
  BAD_DEBT: 'BAD_DEBT',
  REVERSAL: 'REVERSAL',
  TAX: 'TAX',
  CLAIM: 'CLAIM',
  LOAN: 'LOAN',
  FX: 'FX',
  NOTE: 'NOTE',
  TRANSFER: 'TRANSFER',
} as const
/**
 * The members of AdvanceKind and ArApKind are all among these, so either can be given as a source.
 * ADVANCE is a separate member beside RECEIPT and PAYMENT.
 */
export type VoucherSourceType = (typeof VoucherSourceType)[keyof typeof VoucherSourceType]

/** Dictionary fin_voucher_status */
export const VoucherStatus = {
  DRAFT: 'DRAFT',
  APPROVING: 'APPROVING',
  AUDITED: 'AUDITED',
  POSTED: 'POSTED',
} as const
/**
 * APPROVING is followed by AUDITED: there is no APPROVED here. A voucher that is POSTED no longer
 * answers to a test for AUDITED.
 */
export type VoucherStatus = (typeof VoucherStatus)[keyof typeof VoucherStatus]

/** Dictionary wms_warehouse_type */
export const WarehouseType = {
  NORMAL: 'NORMAL',
  RAW: 'RAW',
  FINISHED: 'FINISHED',
  DEFECT: 'DEFECT',
  CONSIGN_OUT: 'CONSIGN_OUT',
  CONSIGN_IN: 'CONSIGN_IN',
} as const
/**
 * FINISHED is a type of warehouse here and a status in ProjectStatus or InquiryStatus, with the
 * same string.
 */
export type WarehouseType = (typeof WarehouseType)[keyof typeof WarehouseType]

/** Dictionary scm_wave_status */
export const WaveStatus = { PICKING: 'PICKING', DONE: 'DONE', CANCELLED: 'CANCELLED' } as const
export type WaveStatus = (typeof WaveStatus)[keyof typeof WaveStatus]

/** Dictionary mes_wo_doc_kind */
export const WoDocKind = {
  ISSUE: 'ISSUE',
  RETURN: 'RETURN',
  FINISH: 'FINISH',
  SUPPLEMENT: 'SUPPLEMENT',
  SCRAP: 'SCRAP',
} as const
export type WoDocKind = (typeof WoDocKind)[keyof typeof WoDocKind]

export const WorkflowRecordAction = {
  START: 'START',
  APPROVE: 'APPROVE',
  REJECT: 'REJECT',
  TRANSFER: 'TRANSFER',
  CANCEL: 'CANCEL',
  TERMINATE: 'TERMINATE',
  CC: 'CC',
  PENDING: 'PENDING',
} as const
/**
 * No action equals a WorkflowStatus: APPROVE is the act and APPROVED the state. PENDING stands
 * among the actions, so a list of what has been done should look out for it.
 */
export type WorkflowRecordAction = (typeof WorkflowRecordAction)[keyof typeof WorkflowRecordAction]

/** Dictionary wf_status */
export const WorkflowStatus = {
  RUNNING: 'RUNNING',
  APPROVED: 'APPROVED',
  REJECTED: 'REJECTED',
  CANCELED: 'CANCELED',
} as const
/**
 * Three values are shared with LeaveStatus, but RUNNING is APPROVING there, so a workflow's status
 * needs that one mapped before it can serve as a document's.
 */
export type WorkflowStatus = (typeof WorkflowStatus)[keyof typeof WorkflowStatus]

export const WorkOrderSource = {
  MANUAL: 'MANUAL',
  MRP: 'MRP',
  PLAN: 'PLAN',
  SPLIT: 'SPLIT',
  REWORK: 'REWORK',
  KIT: 'KIT',
} as const
export type WorkOrderSource = (typeof WorkOrderSource)[keyof typeof WorkOrderSource]

/** Dictionary mes_wo_status */
export const WorkOrderStatus = {
  DRAFT: 'DRAFT',
  RELEASED: 'RELEASED',
  STARTED: 'STARTED',
  COMPLETED: 'COMPLETED',
  CLOSED: 'CLOSED',
} as const
/**
 * The states in BoardOrderState are others and share no value with these, so a board's state can't
 * stand in for the order's status.
 */
export type WorkOrderStatus = (typeof WorkOrderStatus)[keyof typeof WorkOrderStatus]

/** Dictionary mes_wo_type */
export const WorkOrderType = { NORMAL: 'NORMAL', REWORK: 'REWORK' } as const
/**
 * NORMAL is also in InvoiceType, WarehouseType and AttendanceStatus; a mix-up among them compiles
 * as long as only this member is used.
 */
export type WorkOrderType = (typeof WorkOrderType)[keyof typeof WorkOrderType]

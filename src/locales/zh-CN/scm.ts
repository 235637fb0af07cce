/**
 * Partner search and signing texts, whose wording also stands in `scm/partnerSelect.ts` and
 * `scm/signing.ts`.
 */
export default {
  partnerSelect: {
    searchCustomer: '搜索客户编码或名称',
    searchSupplier: '搜索供应商编码或名称',
  },
  signing: {
    publicTitle: '合同在线签署',
    loadFailed: '合同加载失败，请稍后重试。',
    consentRequired: '请阅读并确认签署声明',
  },
}

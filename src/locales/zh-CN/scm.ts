export default {
  signing: {
    publicTitle: '合同在线签署',
    loadFailed: '合同加载失败，请稍后重试。',
    consentRequired: '请阅读并确认签署声明',
  },
}

/**
 * Names the AI features by upper-case code; TEST is the connection test.
 */
export default {
  CHAT: '智能对话',
  EXTRACT: '识别录入',
  CLEANSE: '数据清洗',
  REPORT: '经营报告',
  TEST: '连接测试',
}

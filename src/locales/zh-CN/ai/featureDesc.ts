/**
 * Describes the AI features under the codes of ai.feature, except TEST, which has no description.
 */
export default {
  CHAT: '用自然语言查询业务数据',
  EXTRACT: '把单据、图片和文字识别后填入表单',
  CLEANSE: '查找基础资料中的重复、不规范和缺失',
  REPORT: '撰写周报、月报，分析预警',
}

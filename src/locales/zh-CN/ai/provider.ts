/**
 * Gives the display names of AI providers, with CUSTOM for a compatible interface.
 */
export default {
  DEEPSEEK: 'DeepSeek',
  QWEN: '通义千问',
  ZHIPU: '智谱',
  MOONSHOT: '月之暗面',
  DOUBAO: '豆包',
  CUSTOM: '自定义（兼容接口）',
}

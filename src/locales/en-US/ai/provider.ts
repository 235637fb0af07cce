/**
 * Maps provider codes to display names, with CUSTOM as the entry for any other compatible
 * endpoint.
 */
export default {
  DEEPSEEK: 'DeepSeek',
  QWEN: 'Qwen',
  ZHIPU: 'Zhipu',
  MOONSHOT: 'Moonshot',
  DOUBAO: 'Doubao',
  CUSTOM: 'Custom (compatible endpoint)',
}

/**
 * Points users to the AI settings or to an administrator who can enable the feature.
 */
export default {
  goSettings: '前往 AI 设置',
  contactAdmin: '请联系管理员开通',
}

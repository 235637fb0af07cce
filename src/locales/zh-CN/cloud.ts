/**
 * Words the public page of a shared file: its title, extraction code prompt and expired link.
 */
export default {
  public: {
    title: '云盘文件分享',
    codeRequired: '请输入提取码',
    expired: '链接已过期或无法访问',
  },
}

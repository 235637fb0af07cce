/**
 * Shared screen texts; `retryIn` counts the seconds until the next attempt.
 */
export default {
  share: {
    opening: '正在打开大屏…',
    openFailed: '无法打开大屏',
    retryIn: '{n} 秒后重试',
  },
}

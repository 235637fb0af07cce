/*
 * Chooses the sentence that people see when something fails. The server's own message comes first,
 * then a text that seems written for people, then the sentence for a known code, and last a
 * general one.
 */
import { errorMessageText, sanitizeServerText, serverMessageText } from '../../policy'

const TEXTS_BY_CODE: [codes: RegExp, text: string][] = [
  [/^(group_inactive|group_not_active)$/, '当前群聊已结束，无法继续操作'],
  [/^database_full$/, '本地存储空间不足，请清理空间后重试'],
  [/^(authentication_required|session_changed|session_unavailable|http_401)$/, '登录状态已失效，请重新登录'],
  [/^(network_unavailable|not_connected|connection_unavailable)$/, '网络连接不可用，请检查网络后重试'],
  [/^(request_timeout|session_refresh_timeout)$/, '请求超时，请稍后重试'],
  [/^(request_limit|queue_full|http_429)$/, '操作过于频繁，请稍后重试'],
  [/^http_403$/, '当前账号无权执行此操作'],
  [/^http_404$/, '请求的内容不存在或已失效'],
  [/^http_409$/, '当前状态已变化，请刷新后重试'],
  [/^(http_413|attachment_too_large)$/, '文件过大，无法完成操作'],
  [/^attachment_file_missing$/, '附件文件不存在，请重新选择'],
  [/^attachment_file_unreadable$/, '附件文件无法读取，请重新选择'],
  [/^(invalid_server_response|invalid_http_response)$/, '服务响应格式异常，请稍后重试'],
  [/^(server_unavailable|http_5\d\d)$/, '服务暂不可用，请稍后重试'],
]

/** One sentence for people about any failure. */
export function describeError(failure: unknown): string {
  const fromServer = serverMessageText(failure)
  if (fromServer) return fromServer
  const text = sanitizeServerText(errorMessageText(failure))
  if (isWrittenForPeople(failure, text)) return text
  // Failures can be strings or null; the optional access lets those end at the general sentence.
  const code = (failure as { code?: unknown } | null)?.code
  const known = typeof code === 'string' ? TEXTS_BY_CODE.find(([codes]) => codes.test(code)) : undefined
  return known?.[1] ?? '请求未完成，请稍后重试'
}

/** A host's reason in English is a plain error of several words; the browser's own have a type of their own. */
function isWrittenForPeople(failure: unknown, text: string): boolean {
  // Chinese characters or punctuation, and also a plain comma, are enough to count as a sentence.
  if (/[,，。！？、；：\u3400-\u9fff]/.test(text)) return true
  const isPlain = typeof failure === 'string' || (failure instanceof Error && failure.name === 'Error')
  // Needs a capital and a second word: "Group is closed" passes, "request_timeout" doesn't. An
  // error with a code is left to the table.
  return isPlain && !(failure as { code?: unknown }).code && /^[A-Z]\S* \S/.test(text)
}

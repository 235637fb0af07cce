/**
 * English wording for the plugins, keyed by the Chinese phrases they use.
 */
export default {
  '[位置]': '[Location]',
  位置: 'Location',
  '[群投票]': '[Poll]',
  群投票: 'Poll',
  投票: 'Vote',
  操作未完成: 'That didn’t work',
}

/**
 * The target when it is a path of this client, else the start page: addresses with `redirect` can come from anywhere.
 * Browsers skip tabs and line breaks in an address and read "\" as "/", so all of them could lead to another site.
 */
export function inAppPath(target: unknown): string {
  return typeof target === 'string' && /^\/(?!\s*[/\\])/.test(target) ? target : '/'
}

import { createHash } from 'node:crypto'

/** Lets a page run only this site's scripts and the one written into it; `docs/nginx.conf` names the same policy. */
export function pagePolicy(page: string, ...scriptSites: string[]): string {
  const inline = [...page.matchAll(/<script>([^]*?)<\/script>/g)].map(
    ([, code]) => `'sha256-${createHash('sha256').update(code!).digest('base64')}'`,
  )
  const scripts = ["'self'", "'wasm-unsafe-eval'", ...inline, ...scriptSites].join(' ')
  return `script-src ${scripts}; worker-src 'self' blob:; object-src 'none'; base-uri 'none'; frame-ancestors 'self'`
}

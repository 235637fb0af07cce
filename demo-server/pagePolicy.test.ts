/*
 * Holds the guide's web server configuration to the policy computed from `index.html`, inline
 * script hash included.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { pagePolicy } from './pagePolicy.ts'

it('is the one that the web server of the guide sends, with the hash of the page’s own script', () => {
  expect(readFileSync('docs/nginx.conf', 'utf8')).toContain(pagePolicy(readFileSync('index.html', 'utf8')))
})

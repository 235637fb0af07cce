/*
 * Runs signContract against a stubbed fetch to pin which failures leave it open whether the
 * contract was signed: no answer, an empty 504, JSON cut off midway. A readable answer with code
 * 400 is a definite no.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { failureKind } from '@/api/client'
import { signContract } from './requests'

afterEach(() => vi.unstubAllGlobals())

const signature = { signerName: '沈澜', signature: '', accepted: true, snapshotDigest: '' }

test.each([
  ['a cut line', () => Promise.reject(new TypeError('Failed to fetch')), true],
  ['a gateway without an answer', () => Promise.resolve(new Response('', { status: 504 })), true],
  ['an answer that breaks off', () => Promise.resolve(new Response('{"code":2')), true],
  ['a refusal', () => Promise.resolve(Response.json({ code: 400, msg: '链接已失效' })), false],
])('after %s it is unknown whether the contract is signed: %3$s', async (_case, fetch, isUnknown) => {
  vi.stubGlobal('fetch', fetch)
  const failure = await signContract('token', signature).catch((error: unknown) => error)
  // Both values sit in one array so that a mismatch in the kind also prints the caught error.
  expect([failureKind(failure) === 'unknown', failure]).toEqual([
    isUnknown,
    expect.objectContaining({ handled: true }),
  ])
})

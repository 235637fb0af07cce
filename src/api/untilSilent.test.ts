/*
 * Checks on a fake clock that `untilSilent` measures silence and not total time, with a limit of
 * 120 ms.
 */
import { AxiosError, type AxiosRequestConfig } from 'axios'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { untilSilent } from './untilSilent'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** An upload whose bytes move at these times, and which is answered at the last one. */
async function upload(moments: number[], config: AxiosRequestConfig = {}): Promise<string> {
  const outcome = untilSilent(
    ({ signal, onUploadProgress }) =>
      new Promise<string>((resolve, reject) => {
        // Every abort is reported as a cancellation here, so ETIMEDOUT can only come from
        // `untilSilent`.
        signal!.addEventListener!('abort', () => reject(new AxiosError('', 'ERR_CANCELED')))
        for (const moment of moments) setTimeout(() => onUploadProgress!({} as never), moment)
        setTimeout(resolve, moments.at(-1), 'stored')
      }),
    config,
    120,
  ).catch(({ code }: AxiosError) => code!)
  await vi.runAllTimersAsync()
  return outcome
}

it('an upload lasts while its bytes move, and ends by silence or by its user', async () => {
  // The gaps are 100 ms each, below the limit, though the whole takes 400.
  expect(await upload([100, 200, 300, 400])).toBe('stored')
  // After the progress at 100 the limit runs out at 220, before the next one at 300.
  expect(await upload([100, 300])).toBe('ETIMEDOUT')
  const user = new AbortController()
  // Falls between the progress at 100 and the limit at 220, so the user's abort comes first.
  setTimeout(() => user.abort(), 150)
  expect(await upload([100, 200], { signal: user.signal })).toBe('ERR_CANCELED')
})

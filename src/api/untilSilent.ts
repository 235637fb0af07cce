import { AxiosError, type AxiosRequestConfig } from 'axios'

/**
 * Sends a file, which may take as long as its bytes move on: only so many milliseconds of silence end the request. An upload's
 * events don't lead to it, so a signal does.
 */
export async function untilSilent<Answer>(
  send: (config: AxiosRequestConfig) => Promise<Answer>,
  config: AxiosRequestConfig,
  patience: number,
): Promise<Answer> {
  const { signal, onUploadProgress } = config
  const end = new AbortController()
  let isSilent = false
  let timer: ReturnType<typeof setTimeout> | undefined
  function wait(): void {
    clearTimeout(timer)
    timer = setTimeout(() => {
      isSilent = true
      end.abort()
    }, patience)
  }
  const cancel = () => end.abort()
  if (signal?.aborted) cancel()
  signal?.addEventListener?.('abort', cancel)
  wait()
  try {
    return await send({
      ...config,
      timeout: 0,
      signal: end.signal,
      onUploadProgress(event) {
        wait()
        onUploadProgress?.(event)
      },
    })
  } catch (error) {
    const { config: sent, request } = error as AxiosError
    throw isSilent ? new AxiosError('', AxiosError.ETIMEDOUT, sent, request) : error
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener?.('abort', cancel)
  }
}

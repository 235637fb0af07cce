export interface Deferred<T> {
  promise: Promise<T>
  resolve(value: T): void
  reject(failure: unknown): void
}

/** A promise that is settled from outside. Its failure may come before anybody waits for it. */
export function deferred<T>(): Deferred<T> {
  let resolve!: (value: T) => void
  let reject!: (failure: unknown) => void
  const promise = new Promise<T>((onResolve, onReject) => {
    resolve = onResolve
    reject = onReject
  })
  promise.catch(() => {})
  return { promise, resolve, reject }
}

/** Lets the page draw and answer its user. A timer would do, were it not for hidden pages, where it takes seconds. */
export function pause(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

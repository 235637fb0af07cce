/* oxlint-disable no-extend-native -- supplying them is this file's purpose */

/**
 * What Chrome 109 and Safari 16, our oldest browsers, lack of the built-ins that we use. The page and every worker
 * import this first.
 */
supply(Array.prototype, {
  toReversed(this: unknown[]) {
    return Array.from(this).reverse()
  },
  toSorted(this: unknown[], compare?: (a: unknown, b: unknown) => number) {
    return Array.from(this).sort(compare)
  },
  toSpliced(this: unknown[], ...change: [start: number, count: number, ...items: unknown[]]) {
    const copy = Array.from(this)
    copy.splice(...change)
    return copy
  },
  with(this: unknown[], index: number, item: unknown) {
    if (index >= this.length || index < -this.length) throw new RangeError(`Invalid index: ${index}`)
    return Array.from(this).toSpliced(index, 1, item)
  },
})

supply(Promise, {
  withResolvers() {
    let settlers
    const promise = new Promise((resolve, reject) => (settlers = { resolve, reject }))
    return Object.assign({ promise }, settlers)
  },
})

supply(URL, {
  parse: parseUrl,
  canParse: (address: string | URL, base?: string | URL) => parseUrl(address, base) !== null,
})

supply(globalThis, {
  requestIdleCallback: (run: IdleRequestCallback) =>
    setTimeout(() => run({ didTimeout: true, timeRemaining: () => 0 }), 50),
  cancelIdleCallback: (id: number) => clearTimeout(id),
})

function parseUrl(address: string | URL, base?: string | URL): URL | null {
  try {
    return base === undefined ? new URL(address) : new URL(address, base)
  } catch {
    return null
  }
}

/** Like the real ones, they don't show when the owner's keys are listed. */
function supply(owner: object, members: Record<string, unknown>) {
  for (const [name, value] of Object.entries(members)) {
    if (!(name in owner)) Object.defineProperty(owner, name, { value, writable: true, configurable: true })
  }
}

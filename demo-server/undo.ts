// Takes back what refused work had already changed. Rows are remembered when the work first reaches for them, so a
// request pays for what it uses and not for the whole company.

type Members = Record<string, unknown>

/** How things were; `restore` puts the very same objects back into that state, so whoever holds one sees it too. */
class Memory {
  private readonly seen = new Set<object>()
  readonly steps: (() => void)[] = []

  keep(value: unknown): void {
    if (typeof value !== 'object' || !value || Object.isFrozen(value) || this.seen.has(value)) return
    this.seen.add(value)
    if (Array.isArray(value)) {
      const items = [...value]
      this.steps.push(() => {
        value.length = 0
        for (const item of items) value.push(item)
      })
      for (const item of items) this.keep(item)
    } else if (value instanceof Map || value instanceof Set) {
      const pairs = [...value.entries()]
      this.steps.push(() => {
        value.clear()
        for (const [key, item] of pairs) void (value instanceof Map ? value.set(key, item) : value.add(item))
      })
      for (const [, item] of pairs) this.keep(item)
    } else if (Object.getPrototypeOf(value) === Object.prototype) {
      const members: Members = { ...value }
      this.steps.push(() => {
        for (const key in value) if (!(key in members)) delete (value as Members)[key]
        Object.assign(value, members)
      })
      for (const key in members) this.keep(members[key])
    }
  }

  restore(): void {
    for (const step of this.steps.toReversed()) step()
  }
}

/** The work under way, outermost first. */
let open: Memory[] = []

/** Remembers plain data, however deep, before it may be changed. Frozen objects cost nothing. */
export function keep(value: object): void {
  for (const memory of open) memory.keep(value)
}

/** For a change that knows how to take itself back. The step may run twice. */
export function onUndo(step: () => void): void {
  for (const memory of open) memory.steps.push(step)
}

/** Runs what has to stay even if the work around it is refused. */
export function forGood<T>(work: () => T): T {
  const outer = open
  open = []
  try {
    return work()
  } finally {
    open = outer
  }
}

/** All of the work happens or none of it. It may be part of larger work. */
export function undoable<T>(work: () => T): T {
  const outer = open
  const memory = new Memory()
  open = [...outer, memory]
  try {
    return work()
  } catch (error) {
    memory.restore()
    throw error
  } finally {
    open = outer
  }
}

/**
 * The same for a request, which may wait. Once another request has begun meanwhile nothing is taken back, for that
 * would take back the other one too: change things after the last wait.
 */
export async function undoableRequest<T>(work: () => T | Promise<T>): Promise<T> {
  const memory = new Memory()
  open = [memory]
  try {
    const answer = work()
    return answer instanceof Promise ? await answer : answer
  } catch (error) {
    if (open[0] === memory) memory.restore()
    throw error
  } finally {
    if (open[0] === memory) open = []
  }
}

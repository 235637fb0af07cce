// Takes back what refused work had already changed. Rows are remembered when the work first reaches for them, so a
// request pays for what it uses and not for the whole company.
import { Refusal } from './answers.ts'

type Members = Record<string, unknown>

const contentsOf = (value: object): unknown[] =>
  Array.isArray(value)
    ? value
    : [...(value instanceof Map || value instanceof Set ? value.entries() : Object.entries(value))].flat()

function isSame(value: object, other: object): boolean {
  const [one, another] = [contentsOf(value), contentsOf(other)]
  return one.length === another.length && one.every((item, at) => item === another[at])
}

/** How things were; `restore` puts the very same objects back into that state, so whoever holds one sees it too. */
class Memory {
  private readonly seen = new Set<object>()
  /** Each answers whether there was anything to take back. */
  readonly steps: (() => boolean)[] = []

  keep(value: unknown): void {
    if (typeof value !== 'object' || !value || Object.isFrozen(value) || this.seen.has(value)) return
    this.seen.add(value)
    if (Array.isArray(value)) {
      const items = [...value]
      this.remember(value, items, () => {
        value.length = 0
        for (const item of items) value.push(item)
      })
      for (const item of items) this.keep(item)
    } else if (value instanceof Map || value instanceof Set) {
      const pairs = new Map<unknown, unknown>(value.entries())
      this.remember(value, pairs, () => {
        value.clear()
        for (const [key, item] of pairs) void (value instanceof Map ? value.set(key, item) : value.add(item))
      })
      for (const [, item] of pairs) this.keep(item)
    } else if (Object.getPrototypeOf(value) === Object.prototype) {
      const members: Members = { ...value }
      this.remember(value, members, () => {
        for (const key in value) if (!(key in members)) delete (value as Members)[key]
        Object.assign(value, members)
      })
      for (const key in members) this.keep(members[key])
    }
  }

  private remember(value: object, before: object, putBack: () => void): void {
    this.steps.push(() => {
      const isChanged = !isSame(value, before)
      if (isChanged) putBack()
      return isChanged
    })
  }

  restore(): boolean {
    let hadChanges = false
    for (const step of this.steps.toReversed()) hadChanges = step() || hadChanges
    return hadChanges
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
  for (const memory of open) memory.steps.push(() => (step(), true))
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
export async function undoableRequest<T>(work: () => T | Promise<T>, mayChange = true): Promise<T> {
  const memory = new Memory()
  open = [memory]
  try {
    const begun = work()
    const answer = begun instanceof Promise ? await begun : begun
    if (!mayChange && open[0] === memory && memory.restore()) {
      throw new Refusal(
        '当前为演示环境，不能新增、修改、删除数据',
        'This is a demo environment: nothing can be changed',
      )
    }
    return answer
  } catch (error) {
    if (open[0] === memory) memory.restore()
    throw error
  } finally {
    if (open[0] === memory) open = []
  }
}

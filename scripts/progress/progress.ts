import type { Told } from './tell.ts'

interface Tests {
  done: number
  total: number
  /** How long one takes, compared with those of other steps. */
  weight: number
}

const minutes = (ms: number) => `${Math.max(1, Math.round(ms / 60_000))} min`
const sumOf = (numbers: number[]) => numbers.reduce((sum, each) => sum + each, 0)

/** Below this share, the time that has passed tells nothing of the rest. */
const ENOUGH = 0.04

/** Tells how far the checks are: in a terminal by a line below their results, else by one each minute. */
export class Progress {
  private readonly running = new Set<string>()
  private readonly tests = new Map<string, Tests>()
  private readonly began = Date.now()
  private firstTest = 0
  private readonly timer: NodeJS.Timeout

  constructor(private readonly isTerminal = process.stdout.isTTY) {
    const tell = () => this.running.size && (isTerminal ? this.draw() : console.log(this.line()))
    this.timer = setInterval(tell, isTerminal ? 1000 : 60_000)
  }

  /** Tests that are still to come count for the time that is left. */
  expect(step: string, total: number, weight: number): void {
    this.tests.set(step, { done: 0, total, weight })
  }

  begin(step: string): void {
    this.running.add(step)
  }

  end(step: string): void {
    this.running.delete(step)
  }

  take(step: string, { total, done = 0, failed }: Told): void {
    const tests = this.tests.get(step)
    if (!tests) return
    this.firstTest ||= Date.now()
    tests.total = total ?? tests.total
    tests.done += done
    if (failed) this.print(`✗ ${failed}`)
  }

  print(text: string): void {
    this.clear()
    console.log(text)
  }

  stop(): void {
    clearInterval(this.timer)
    this.clear()
  }

  line(now = Date.now()): string {
    const running = [...this.running].map((step) => {
      const { done, total } = this.tests.get(step) ?? {}
      return total ? `${step} ${done} of ${total}` : step
    })
    const tests = [...this.tests.values()]
    const share =
      sumOf(tests.map(({ done, weight }) => done * weight)) /
      sumOf(tests.map(({ total, weight }) => total * weight))
    const left = ((now - this.firstTest) / share) * (1 - share)
    const rest = share > ENOUGH ? `, about ${minutes(left)} left` : ''
    return `${running.join(', ')} · ${minutes(now - this.began)} so far${rest}`
  }

  private draw(): void {
    this.clear()
    process.stdout.write(this.line().slice(0, (process.stdout.columns || 80) - 1))
  }

  private clear(): void {
    if (this.isTerminal) process.stdout.write('\r\x1B[K')
  }
}

import type { Foundation } from './foundation'

const RETRY_MS = 5_000

/** Work that runs at most once at a time. A run that fails is repeated, each time a little later. */
export abstract class Job<S extends Foundation> {
  protected readonly longestWaitMs: number = RETRY_MS
  private running: Promise<void> | undefined
  private due = Infinity
  private failures = 0

  constructor(protected readonly session: S) {}

  protected abstract run(): Promise<void>

  /** Starts a run, or joins the one under way. */
  start(): Promise<void> {
    this.running ??= Promise.resolve().then(() => this.perform())
    return this.running
  }

  /** A run under way may have looked before something happened; this one looks afterwards. */
  async startAfresh(): Promise<void> {
    await this.running?.catch(() => {})
    return this.start()
  }

  /** The same in the background. */
  request(): void {
    if (this.running) this.schedule(0)
    else this.session.announcer.background(this.start())
  }

  schedule(delay: number): void {
    this.due = Math.min(this.due, this.session.clock.now() + delay)
  }

  tick(): void {
    if (!this.running && this.session.clock.now() >= this.due) this.request()
  }

  private async perform(): Promise<void> {
    this.due = Infinity
    try {
      await this.run()
      this.failures = 0
    } catch (failure) {
      this.schedule(Math.min(RETRY_MS * 2 ** this.failures++, this.longestWaitMs))
      throw failure
    } finally {
      this.running = undefined
    }
  }
}

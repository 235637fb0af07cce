/**
 * Counts the milliseconds for everything that waits. A device's clock may be set back, which would prolong each wait;
 * this one only runs forward, also while the machine sleeps.
 */
export class Clock {
  private passed = 0
  private last: number

  constructor(private readonly deviceTime: () => number) {
    this.last = deviceTime()
  }

  now(): number {
    const time = this.deviceTime()
    this.passed += Math.max(0, time - this.last)
    this.last = time
    return this.passed
  }
}

/**
 * Counts the milliseconds for everything that waits. A device's clock may be set back, which would prolong each wait;
 * this one only runs forward, also while the machine sleeps.
 */
export class Clock {
  private passed = 0
  private last: number
  /** What the service's clock shows when this one is at 0; the device's own until the service has told. */
  private serviceStart: number | undefined

  constructor(private readonly deviceTime: () => number) {
    this.last = deviceTime()
  }

  now(): number {
    const time = this.deviceTime()
    this.passed += Math.max(0, time - this.last)
    this.last = time
    return this.passed
  }

  /** The date as the service has it. Messages carry it, so that those of devices whose clocks differ can be compared. */
  serviceTime(): number {
    return this.serviceStart === undefined ? this.deviceTime() : this.serviceStart + this.now()
  }

  serviceHas(time: number): void {
    this.serviceStart = time - this.now()
  }
}

import { inject, type InjectionKey, type Ref } from 'vue'
import type { ScanTip } from './scan'
import type { FillField } from './scanKeys'

/** A sheet that takes the page's scans while it is open. */
export interface ScanTaker {
  scan: (code: string, fill?: FillField) => unknown
  /** How many of them don't count yet. */
  waiting: Readonly<Ref<number>>
}

/** What `ScanPage` gives to what lies in it. */
interface ScanPage {
  join: (taker: ScanTaker) => void
  show: (tip: ScanTip) => void
  /** Puts the focus back into the scan box. */
  focus: () => void
  /** Stays in sight with the scan box. */
  place: Readonly<Ref<HTMLElement | null | undefined>>
}

export const SCAN_PAGE: InjectionKey<ScanPage> = Symbol('scan page')

export const useScanPage = (): ScanPage => inject(SCAN_PAGE)!

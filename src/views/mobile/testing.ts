import { vi } from 'vitest'
import type { ScanResult, ScanTip } from '@/composables/wms/scan'
import { scanLog, type ScanRules, type ScanWork } from '@/composables/wms/scanLog'

/** Of material 2 there are serial numbers. */
export const goods = (id: number, ratio = 1): ScanResult => ({
  type: 'material',
  material: { id, code: `M${id}`, name: '', serialEnabled: Number(id === 2) } as never,
  unit: '箱',
  ratio,
})
export const shelf = (id: number): ScanResult => ({
  type: 'location',
  location: { id, code: `A${id}`, name: '' },
})
export const serial = (code: string): ScanResult => ({ type: 'unknown', code })
export const failing = null

/** Faster than a timer, of which thousands of scans would need one each. */
export async function settled(): Promise<void> {
  for (let turn = 0; turn < 40; turn++) await Promise.resolve()
}

/** The look-up of this code fails. */
export const failingAt = (code: string) => ({ type: 'failing' as const, code })

export function codeOf(result: ScanResult | ReturnType<typeof failingAt>): string {
  if (result.type === 'material') return result.material.code
  return result.type === 'location' ? result.location.code : result.code
}

/** A sheet on which somebody works, without its screen. Each scan takes them a second. */
export function sheetOf<Work extends ScanWork>(start: Work, rules: ScanRules<NoInfer<Work>>) {
  const tips: ScanTip[] = []
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const log = scanLog<Work>(start, rules, (tip) => tips.push(tip))
  return {
    ...log,
    tips,
    lines: (): Work['lines'] => log.work.value.lines,
    /** Answers whether each of them counts. */
    async scan(...results: (ScanResult | ReturnType<typeof failingAt> | null)[]): Promise<boolean[]> {
      const told = tips.length
      for (const result of results.map((each) => each ?? failingAt('failing'))) {
        now += 1000
        const failed = Object.assign(new Error(), { handled: true })
        const answer = result.type === 'failing' ? Promise.reject(failed) : Promise.resolve(result)
        await log.scan(codeOf(result), answer)
        await settled()
      }
      return tips.slice(told).map(({ ok }) => ok)
    },
  }
}

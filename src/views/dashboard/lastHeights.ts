import { readStorage, writeStorage } from '@/utils/storage'

const KEY = 'kesto_erp_home_heights'

let known = readStorage<{ width?: number; heights?: Record<string, number> } | null>(KEY, null)

/** How high the parts of the page were the last time that it was this wide. */
function heights(): Record<string, number> {
  if (known?.width !== innerWidth || !known.heights) known = { width: innerWidth, heights: {} }
  return known.heights!
}

/** A part that has this room while it waits for its answer moves nothing below it when that comes. */
export const lastHeight = (part: string): number | undefined => heights()[part]

export function keepHeight(part: string, height: number): void {
  if (lastHeight(part) === height) return
  heights()[part] = height
  writeStorage(KEY, known)
}

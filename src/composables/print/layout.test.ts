/*
 * Checks how saved paper settings resolve to the sheet, margin, font size and theme of a print
 * job, and how the papers are labelled. Each case lists only what differs from the default A4
 * layout.
 */
import { expect, test } from 'vitest'
import type { PrintTemplateSettings } from '@/api/system/print'
import { PAPER_SIZES, resolvePrintLayout } from './layout'

const A4 = { width: 210, height: 297, margin: 10, fontSize: 10, theme: 'standard' }

// A margin of 0 is kept, but null falls back to 10, as a font size of 0 does. An empty custom
// width falls back to 210. Landscape swaps the sides even where that makes the sheet upright: 241
// × 93 becomes 93 × 241.
test.each<[PrintTemplateSettings | undefined, object]>([
  [undefined, A4],
  [{ paper: 'Letter', theme: '', fontSize: 0, margin: null }, A4],
  [
    { margin: 0, fontSize: 12, theme: 'ledger' },
    { ...A4, margin: 0, fontSize: 12, theme: 'ledger' },
  ],
  [
    { paper: '241x93', orientation: 'landscape' },
    { ...A4, width: 93, height: 241 },
  ],
  [
    { paper: 'custom', paperWidth: '', paperHeight: 100 },
    { ...A4, height: 100 },
  ],
  [
    { paper: 'custom', paperWidth: 150, paperHeight: 100, orientation: 'landscape' },
    { ...A4, width: 100, height: 150 },
  ],
])('settings %j', (settings, layout) => {
  expect(resolvePrintLayout(settings)).toEqual(layout)
})

test('papers are named with their size', () => {
  expect(PAPER_SIZES.map(({ label }) => label)).toEqual([
    'A4（210 × 297）',
    'A5（148 × 210）',
    'B5（176 × 250）',
    '连续纸一等分（241 × 280）',
    '连续纸二等分 / 凭证纸（241 × 140）',
    '连续纸三等分（241 × 93）',
    '自定义',
  ])
})

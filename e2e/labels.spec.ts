/*
 * Prints labels from the warehouse pages and checks the result as a printer and a scanner would
 * meet it. The document that the client hands to the printer is copied into a page of its own,
 * measured there through a PDF and then read from screenshots. Scanning comes last, because it
 * adds padding and colours to that page, which would falsify the measurements.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Page } from '@playwright/test'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { locations } from '../demo-server/modules/wms/places.ts'
import { expect, test } from './fixtures'

/**
 * The reader gets its binary from the installed package and needn't fetch it over the network.
 */
const wasm = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm')
prepareZXingModule({ overrides: { wasmBinary: readFileSync(wasm).buffer as ArrayBuffer } })

/** Dots per inch of an ordinary label printer. */
test.use({ deviceScaleFactor: 203 / 96 })

/**
 * CSS pixels in a millimetre, about 3.78.
 */
const MM = 96 / 25.4

/** Presses the dialog's button and opens what went to the printer in a page of its own. */
async function print(page: Page): Promise<Page> {
  // The preview is a frame, too.
  await expect(page.locator('iframe[title="标签预览"]')).toBeVisible()
  // The wait starts before the click, or the frame could be attached before anyone listens.
  const attached = page.waitForEvent('frameattached')
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^打\s?印$/ })
    .click()
  const frame = await attached
  await frame.waitForLoadState()
  // Once the last label is there, so are those before it. Being attached is enough, as a frame for
  // the printer needn't be visible.
  await frame.locator('section').last().waitFor({ state: 'attached' })
  // It goes when it is printed.
  const sheet = await frame.content()
  const paper = await page.context().newPage()
  await paper.setContent(sheet)
  await paper.emulateMedia({ media: 'print' })
  return paper
}

/** The sheets' sizes in whole millimetres. */
async function sheets(paper: Page): Promise<string[]> {
  // latin1 turns each byte into one character, so the binary parts of the PDF can't upset the
  // search. The size comes from the page's own CSS.
  const pdf = (await paper.pdf({ preferCSSPageSize: true })).toString('latin1')
  // A point is 1/72 inch: 170.08 points / 72 * 25.4 gives 60 mm after rounding.
  const toMm = (points = '') => Math.round((Number(points) / 72) * 25.4)
  return [...pdf.matchAll(/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/g)].map(([, width, height]) => {
    return `${toMm(width)}×${toMm(height)}`
  })
}

/** What a scanner reads from each label when it sticks on a black box. */
async function scan(paper: Page): Promise<string[]> {
  await paper.addStyleTag({ content: 'body { padding: 5mm; background: #000 } section { background: #fff }' })
  const labels = await paper.locator('section').all()
  const found: string[] = []
  for (const label of labels) {
    const { x, y, width, height } = (await label.boundingBox())!
    // Takes in 4 mm of black on the left and right, within the 5 mm of padding, so the label's own
    // white margin has to be enough for the reader.
    const clip = { x: x - 4 * MM, y, width: width + 8 * MM, height }
    const picture = await paper.screenshot({ fullPage: true, clip })
    const codes = await readBarcodes(new Blob([new Uint8Array(picture)]), { formats: ['Code128', 'QRCode'] })
    // A label that can't be read adds an empty text, which keeps the list in step with the labels.
    found.push(codes.map(({ text }) => text).join())
  }
  return found
}

test('prints barcodes that a scanner reads, two labels for each material', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/material')
  const codes: string[] = []
  const rows = page
    .locator('tbody')
    .getByRole('row')
    .filter({ has: page.getByRole('checkbox') })
  for (const cells of [rows.nth(0), rows.nth(1)]) {
    await cells.getByRole('checkbox').check()
    // The text below the name holds several parts, of which the first is the code.
    codes.push((await cells.locator('.cell-below').first().innerText()).split(' · ')[0]!)
  }
  await page.getByRole('button', { name: '打印标签' }).click()
  await page.getByLabel('每个打印').fill('2')
  await expect(page.getByRole('dialog')).toContainText('共 2 个，打印 4 张')

  const paper = await print(page)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(await sheets(paper)).toEqual(Array(4).fill('60×40'))
  const stored = demo.server.db(materials).rows
  // A material without a barcode is printed with its code instead.
  const printed = codes.map((code) => stored.find((row) => row.code === code)!.barcode || code)
  // Copies of one label follow each other: a, a, b, b.
  expect(await scan(paper)).toEqual(printed.flatMap((code) => [code, code]))
})

test('prints location codes in the size that the administrator has set', async ({ page, demo }) => {
  const settings = { width: 50, height: 30, fields: [{ key: 'warehouse', alias: '位于' }] }
  // Set before the sign-in, so it doesn't matter when the client asks for the templates.
  await page.route('**/api/system/print-template', (route) =>
    route.fulfill({ json: { code: 200, data: { 'label.location': settings } } }),
  )
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/location')
  await page.locator('tbody').getByRole('checkbox').first().check()
  await page.getByRole('button', { name: '打印库位标签' }).click()
  const preview = page.frameLocator('iframe[title="标签预览"]')
  await expect(preview.getByText('位于苏州原料仓')).toBeVisible()

  const paper = await print(page)
  expect(await sheets(paper)).toEqual(['50×30'])
  const symbol = (await paper.locator('svg').boundingBox())!
  // Pixels are turned back into millimetres; the width may differ from 22.5 by less than 0.05.
  expect(symbol.width / MM).toBeCloseTo(22.5, 1)
  const [code] = await scan(paper)
  // Whichever location comes first in the list will do, as long as its code is read as it is
  // stored.
  expect(demo.server.db(locations).rows.map((location) => location.code)).toContain(code)
})

/*
 * Deletes newer built-ins from the browser and then takes it through sign-in, a workbook import
 * and a page of a PDF. One function does the deleting in two places: as an init script in the
 * page, and as source text put in front of each worker script. Page errors and worker addresses
 * gather in two arrays that are compared only at the end, so the listener, init scripts and route
 * must all be in place before sign-in.
 */
import writeWorkbook from 'write-excel-file/node'
import { expect, test } from './fixtures'

/** Takes away what Chrome 109 or Safari 16 doesn't have. */
function forgetNewBuiltIns() {
  // The list has to stay inside the function, which travels to the page and the workers as text
  // and finds nothing there from this module's scope.
  const lacking: [object, string][] = [
    [Array.prototype, 'toSorted toReversed toSpliced with'],
    [Array, 'fromAsync'],
    [Object, 'groupBy'],
    [Map, 'groupBy'],
    [Map.prototype, 'getOrInsert getOrInsertComputed'],
    [WeakMap.prototype, 'getOrInsert getOrInsertComputed'],
    [
      Set.prototype,
      'union intersection difference symmetricDifference isSubsetOf isSupersetOf isDisjointFrom',
    ],
    [Promise, 'withResolvers try'],
    [URL, 'canParse parse'],
    [Math, 'sumPrecise'],
    [AbortSignal, 'any'],
    [ArrayBuffer.prototype, 'transfer transferToFixedLength'],
    [Uint8Array, 'fromBase64 fromHex'],
    [Uint8Array.prototype, 'toBase64 toHex'],
    [Response.prototype, 'bytes'],
    [Blob.prototype, 'bytes'],
    [Object.getPrototypeOf(Object.getPrototypeOf([].keys())), 'map filter find some every forEach toArray'],
    [globalThis, 'Iterator Float16Array requestIdleCallback cancelIdleCallback'],
  ]
  for (const [owner, names] of lacking)
    for (const name of names.split(' ')) Reflect.deleteProperty(owner, name)
}

test('lists, workbooks and PDF files work in the oldest browsers', async ({ page, demo }) => {
  const errors: Error[] = []
  const workers: string[] = []
  page.on('pageerror', (error) => errors.push(error))
  await page.addInitScript(forgetNewBuiltIns)
  // The page now reads that the browser has no PDF viewer of its own.
  await page.addInitScript(() => Object.defineProperty(navigator, 'pdfViewerEnabled', { value: false }))
  await page.route(/\.worker[^/]*\.m?js$/, async (route) => {
    workers.push(route.request().url())
    const script = await (await route.fetch()).text()
    // Init scripts don't reach workers, so the deletions run here ahead of the worker's code.
    await route.fulfill({ contentType: 'text/javascript', body: `(${forgetNewBuiltIns})();\n${script}` })
  })
  await demo.signIn(page, 'admin')

  await page.goto('/wms/material')
  await expect(page.getByRole('row').nth(5)).toBeVisible()
  await page.getByRole('button', { name: /^导 ?入$/ }).click()
  const buffer = await writeWorkbook([
    ['物料编码', '物料名称'],
    ['OLD-1', '旧浏览器里的物料'],
  ]).toBuffer()
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: '物料.xlsx', mimeType: 'application/zip', buffer })
  await expect(page.getByText('共 1 行', { exact: true })).toBeVisible()

  await page.goto('/manuals')
  // A blank page has hardly any distinct byte values, while the smoothed edges of drawn text give
  // many. The width is checked first because getImageData throws on an empty canvas.
  const hasText = (canvas: HTMLCanvasElement) =>
    canvas.width > 0 &&
    new Set(canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data).size > 20
  await expect.poll(() => page.getByRole('img', { name: '第 1 页' }).evaluate(hasText)).toBe(true)

  // Exactly two worker scripts may load, the workbook's first.
  expect(workers).toEqual([expect.stringContaining('workbook.worker'), expect.stringContaining('pdf.worker')])
  expect(errors).toEqual([])
})

/*
 * Checks that the barcode field of a new material is filled from the camera or, when that is
 * refused, from a photo. The tests replace `getUserMedia` inside the page, which has to happen
 * after the page is opened, as a load would undo it, and before the scan button is pressed.
 */
import type { Page } from '@playwright/test'
import { toBuffer, toDataURL } from 'qrcode'
import { expect, test } from './fixtures'

const barcode = (page: Page) => page.getByRole('textbox', { name: '条码' })

/** Puts a camera in the page that looks at the given picture. */
async function film(page: Page, picture: string): Promise<void> {
  await page.evaluate(async (src) => {
    const image = Object.assign(new Image(), { src })
    await image.decode()
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 })
    // Keeps drawing because a canvas stream gets a new frame only when the canvas is painted. The
    // picture sits in the middle: (640 - 300) / 2 = 170 and (480 - 300) / 2 = 90.
    setInterval(() => canvas.getContext('2d')!.drawImage(image, 170, 90, 300, 300), 50)
    navigator.mediaDevices.getUserMedia = async () => canvas.captureStream()
  }, picture)
}

test.beforeEach(async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/wms/material')
  await page.getByRole('button', { name: '新增物料' }).click()
})

test('fills a field with the code that the camera sees', async ({ page }) => {
  await film(page, await toDataURL('6901234567892'))
  await page.getByRole('button', { name: '相机扫码' }).click()
  await expect(barcode(page)).toHaveValue('6901234567892')
  await expect(page.getByRole('dialog', { name: '相机扫码' })).toBeHidden()
})

test('reads a photo when the camera is refused', async ({ page }) => {
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotAllowedError'))
  })
  async function choose(buffer: Buffer) {
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: '从相册识别' }).click()
    await (await chooser).setFiles({ name: 'photo.png', mimeType: 'image/png', buffer })
  }

  await page.getByRole('button', { name: '相机扫码' }).click()
  await expect(page.getByText('相机权限未开启')).toBeVisible()
  // A screenshot of the page serves as a photo without a readable code. After that failure another
  // photo can still be chosen.
  await choose(await page.screenshot())
  await expect(page.getByText('未能识别图片里的条码或二维码')).toBeVisible()
  await choose(await toBuffer('SKP-GD-0001'))
  await expect(barcode(page)).toHaveValue('SKP-GD-0001')
})

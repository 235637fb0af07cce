/*
 * Draws a zigzag on a canvas with the mouse and measures how far the ink reaches across it.
 */
import type { Locator, Page } from '@playwright/test'

export async function scribble(page: Page, canvas: Locator): Promise<void> {
  await canvas.hover({ position: { x: 40, y: 100 } })
  // Read after the hover, which may have scrolled the canvas to another place in the window.
  const { x, y } = (await canvas.boundingBox())!
  await page.mouse.down()
  for (let step = 1; step < 6; step++) await page.mouse.move(x + 40 + step * 35, y + (step % 2 ? 40 : 110))
  await page.mouse.up()
}

/** How much of the picture's height or width the signature fills, whichever is more. */
export const filledBy = (canvas: Locator): Promise<number> =>
  canvas.evaluate((picture: HTMLCanvasElement) => {
    const { width, height } = picture
    const { data } = picture.getContext('2d')!.getImageData(0, 0, width, height)
    const inked = Array.from({ length: width * height }, (_, at) => at).filter((at) => data[4 * at + 3])
    // Without ink this is 0 - Infinity, so the result is -Infinity and not 0. Folding, unlike
    // spreading into Math.max, takes any number of pixels.
    const spanOf = (values: number[]) =>
      values.reduce((a, b) => Math.max(a, b), 0) - values.reduce((a, b) => Math.min(a, b), Infinity)
    return Math.max(
      spanOf(inked.map((at) => at % width)) / width,
      spanOf(inked.map((at) => Math.floor(at / width))) / height,
    )
  })

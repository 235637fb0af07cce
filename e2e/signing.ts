import type { Locator, Page } from '@playwright/test'

export async function scribble(page: Page, canvas: Locator): Promise<void> {
  await canvas.hover({ position: { x: 40, y: 100 } })
  const { x, y } = (await canvas.boundingBox())!
  await page.mouse.down()
  for (let step = 1; step < 6; step++) await page.mouse.move(x + 40 + step * 35, y + (step % 2 ? 40 : 110))
  await page.mouse.up()
}

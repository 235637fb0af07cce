/**
 * Draws a captured screen onto a canvas, cuts regions out of it and encodes a canvas as PNG.
 * Regions selected on a scaled display must pass through regionInPixels first, because crop works
 * in the image's own pixels.
 */
export interface Region {
  x: number
  y: number
  width: number
  height: number
}

type Size = Pick<Region, 'width' | 'height'>

export async function drawScreen(source: ImageBitmapSource): Promise<HTMLCanvasElement> {
  const bitmap = await createImageBitmap(source)
  try {
    return crop(bitmap, { x: 0, y: 0, width: bitmap.width, height: bitmap.height })
  } finally {
    // Frees the bitmap even when drawing throws; the canvas has its own copy of the pixels.
    bitmap.close()
  }
}

/** A region of the image as it is shown, in the image's own pixels. */
export function regionInPixels(region: Region, shown: Size, image: Size): Region {
  // An image 3000 pixels wide shown at 1500 gives 2, so an x of 100 becomes 200.
  const across = image.width / shown.width
  const down = image.height / shown.height
  return {
    x: region.x * across,
    y: region.y * down,
    width: Math.max(1, Math.round(region.width * across)),
    height: Math.max(1, Math.round(region.height * down)),
  }
}

export function crop(image: CanvasImageSource, { x, y, width, height }: Region): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')?.drawImage(image, x, y, width, height, 0, 0, width, height)
  return canvas
}

export function pngOf(canvas: HTMLCanvasElement): Promise<Blob> {
  return new Promise((resolve, reject) => {
    // toBlob reports failure by passing null, which becomes a rejection here.
    canvas.toBlob((png) => (png ? resolve(png) : reject(new Error('无法生成截图图片'))), 'image/png')
  })
}

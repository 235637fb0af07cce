/** What a host that can capture the screen lends the composer. */
export interface ScreenshotCapability {
  /** The host captures, lets the user select and copies by itself; answers whether something was copied. */
  selectAndCopy?: () => Promise<boolean>
  capture: () => Promise<ImageBitmapSource>
  /** Takes a promise because some browsers allow the clipboard only during the click itself. */
  copy: (png: Promise<Blob>) => Promise<void>
  getHideCurrentWindow?: () => boolean | Promise<boolean>
  setHideCurrentWindow?: (hide: boolean) => unknown
}

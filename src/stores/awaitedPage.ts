import { readonly, shallowRef } from 'vue'

/** Most pages are there before this, and then nothing should flash. */
const PATIENCE = 150

const shown = shallowRef<string>()
let wanted: string | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/** The path of the page that somebody waits for, while its files are on their way. */
export const awaitedPage = readonly(shown)

export function awaitPage(path: string): void {
  clearTimeout(timer)
  wanted = path
  // Once the sign shows, it stays for whatever is chosen instead.
  if (shown.value) shown.value = path
  else timer = setTimeout(() => (shown.value = path), PATIENCE)
}

/** The end of a navigation that a newer one has replaced says nothing about that one. Without a path, none is wanted any more. */
export function endAwaiting(path = wanted): void {
  if (path !== wanted) return
  clearTimeout(timer)
  wanted = shown.value = undefined
}

// Only one voice message plays at a time in the whole page.
let pauseHolder: (() => void) | undefined

export function pauseActiveVoice(): void {
  pauseHolder?.()
}

export function takeVoiceSlot(pause: () => void): void {
  if (pauseHolder !== pause) pauseActiveVoice()
  pauseHolder = pause
}

export function releaseVoiceSlot(pause: () => void): void {
  if (pauseHolder === pause) pauseHolder = undefined
}

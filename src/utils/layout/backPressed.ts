let isPressed = false

/** Whether it is the browser's Back that closes something just now. */
export const isBackPressed = (): boolean => isPressed

export function asBack(close: () => void): void {
  isPressed = true
  try {
    close()
  } finally {
    isPressed = false
  }
}

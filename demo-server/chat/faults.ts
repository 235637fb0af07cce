// A network that misbehaves on request, for tests.
import type { Frame } from './types.ts'

export type FrameFault =
  | 'drop'
  | 'twice'
  /** Arrives `lateMs` later, while others pass it. */
  | 'late'
  /** Arrives after the next frame. */
  | 'swap'
  | 'truncate'
  | 'garble'
  /** Is lost together with the connection. */
  | 'cut'

export interface Faults {
  /** Decides what happens to a frame on its way to a client; nothing lets it pass. */
  toClient?: (frame: Frame, userId: string) => FrameFault | undefined
  /** The same for frames on their way to the service. */
  fromClient?: (frame: Frame, userId: string) => FrameFault | undefined
  lateMs: number
  /** Answers every request with an error and lets nobody connect. */
  refusing: boolean
}

export interface Line {
  send: (text: string) => void
  cut: () => void
}

/** Carries texts to `line` in the way the faults say. */
export function unreliable(line: Line, faults: Faults): (text: string, fault?: FrameFault) => void {
  let held: string[] = []
  const pass = (text: string) => {
    line.send(text)
    const waiting = held
    held = []
    for (const late of waiting) line.send(late)
  }
  return (text, fault) => {
    if (!fault) return pass(text)
    if (fault === 'cut') return line.cut()
    if (fault === 'twice') {
      pass(text)
      pass(text)
    }
    if (fault === 'late') setTimeout(() => pass(text), faults.lateMs).unref()
    if (fault === 'swap') held.push(text)
    if (fault === 'truncate') pass(text.slice(0, text.length / 2))
    if (fault === 'garble') pass(`\u0000${text.slice(1).replaceAll('"', '#')}`)
  }
}

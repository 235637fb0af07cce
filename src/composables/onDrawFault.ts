import { onErrorCaptured } from 'vue'
import { isHandled } from '@/api/client'
import { wouldCutShort } from '@/utils/ongoing'

/** Vue names them by words while developing, and by their numbers in a build. */
const IS_OF_DRAWING = /^(?:setup|render) function$|#runtime-[01]$/

/**
 * Tells of a component below this one that fails in its set-up or while it is drawn, which would leave a blank where it should
 * stand. A component doesn't hear of its own faults, nor of those in the slots that it draws itself. `tell` answers false when
 * somebody further up shall hear of it.
 */
export function onDrawFault(tell: (error: unknown) => unknown): void {
  onErrorCaptured((error, _component, info) => {
    if (!IS_OF_DRAWING.test(info) || tell(error) === false) return
    if (!isHandled(error)) console.error(error)
    return false
  })
}

/**
 * What can't be shown must not be decided about either, so it counts as not loaded for everybody. While somebody types there,
 * the page only tells of it.
 */
export function refuseUndrawn({ refuse }: { refuse: (error: unknown) => void }): void {
  onDrawFault((error) => !wouldCutShort() && refuse(error))
}

import { UploadDragger } from 'antdv-next'
import { h, type FunctionalComponent } from 'vue'

/** The kit's place to drop files, which takes the focus but would open its chooser only for a mouse. */
const DropArea: FunctionalComponent = (_, { attrs, slots }) =>
  h(UploadDragger, { ...attrs, onKeydown: openChooser }, slots)

DropArea.inheritAttrs = false

function openChooser(event: KeyboardEvent): void {
  if (event.key !== 'Enter' && event.key !== ' ') return
  event.preventDefault()
  ;(event.target as HTMLElement).click()
}

export default DropArea as unknown as typeof UploadDragger

import type { FunctionalComponent } from 'vue'

/** Draws its slot as a component of its own, so that the one around it hears of a fault there. */
const OwnPart: FunctionalComponent = (_props, { slots }) => slots.default?.()

export default OwnPart

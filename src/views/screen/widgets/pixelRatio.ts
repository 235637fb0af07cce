import type { InjectionKey, Ref } from 'vue'

/** The display's pixels to one of the scaled canvas. Charts are bitmaps, and would blur on a 4K wall without it. */
export const PIXEL_RATIO: InjectionKey<Readonly<Ref<number>>> = Symbol('pixel ratio')

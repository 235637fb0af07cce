import type { InjectionKey } from 'vue'

/** Closes the sub-page around a component. */
export const LEAVE_PAGE: InjectionKey<() => void> = Symbol('leave page')

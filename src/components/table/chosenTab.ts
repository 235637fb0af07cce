import type { InjectionKey, Ref } from 'vue'

/** What the tab above a list is called, for a list in which nothing is found. */
export const chosenTab: InjectionKey<Readonly<Ref<string | undefined>>> = Symbol('chosen tab')

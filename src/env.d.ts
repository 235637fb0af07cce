/// <reference types="vite/client" />
import type { ComponentCustomProperties } from 'vue'
import type { useUserStore } from '@/stores/user'

declare module '*.md?pdf' {
  const address: string
  export default address
}

declare module 'vue-router' {
  interface RouteMeta {
    title?: string
    icon?: string
    fieldWork?: boolean
    /** Opens with or without a token and never loads the user. */
    isPublic?: boolean
  }
}

declare module 'vue' {
  interface GlobalDirectives {
    vPerm: import('vue').Directive<HTMLElement, Parameters<ReturnType<typeof useUserStore>['hasPerm']>[0]>
  }
  interface ComponentCustomProperties {}
}
export type { ComponentCustomProperties }

import { mount, type VueWrapper } from '@vue/test-utils'
import { defineComponent } from 'vue'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'

/** Runs a composable in a component of its own, as a page would. */
export function mountComposable<T>(
  composable: () => T,
  router: Router = testRouter(),
): { result: T; wrapper: VueWrapper } {
  let result!: T
  const wrapper = mount(
    defineComponent(() => {
      result = composable()
      return () => null
    }),
    { global: { plugins: [router] } },
  )
  return { result, wrapper }
}

export function testRouter(): Router {
  const page = { render: () => null }
  return createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:rest(.*)*', component: page, meta: { title: '采购订单' } }],
  })
}

/** A promise that the test settles when it wants. */
export function deferred<T>(): {
  promise: Promise<T>
  resolve: (value: T) => void
  reject: (error: unknown) => void
} {
  let resolve!: (value: T) => void
  let reject!: (error: unknown) => void
  const promise = new Promise<T>((yes, no) => {
    resolve = yes
    reject = no
  })
  return { promise, resolve, reject }
}

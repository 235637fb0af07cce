/*
 * Drives a router with browser history through a list of addresses, calls `handleAndroidBack` and
 * checks its answer and the page it ends on. The tests put no dialog or back button into the
 * document, so the cases cover the choice by route alone.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { createRouter, createWebHistory } from 'vue-router'
import { handleAndroidBack } from './androidBack'

const page = { render: () => null }

/** Opens the addresses one after the other, in a new window. */
async function visit(addresses: string) {
  // Clears the history state of the case before, whose `back` the new router would otherwise take
  // over.
  history.replaceState(null, '', '/')
  const router = createRouter({
    history: createWebHistory(),
    routes: [
      { path: '/login', name: 'Login', component: page },
      { path: '/manuals', name: 'OperationManuals', component: page },
      { path: '/screen/:key', component: page },
      {
        path: '/',
        name: 'Layout',
        component: page,
        children: [
          { path: '/m', component: page, meta: { fieldWork: true } },
          { path: '/m/:task', component: page, meta: { fieldWork: true } },
          { path: '/:module/:page', component: page },
          { path: '/dashboard', component: page },
          { path: '/messages', component: page },
        ],
      },
    ],
  })
  // The first push replaces the starting entry, so a single address has nothing to go back to.
  for (const address of addresses.split(' ')) await router.push(address)
  return router
}

// `/messages` goes home despite a previous page because it is a phone tab; `/login` lies outside
// the layout and isn't returned to.
it.each([
  ['/dashboard', false, '/dashboard'],
  ['/login', false, '/login'],
  ['/screen/sales', false, '/screen/sales'],
  ['/no/such/page', null, '/no/such/page'],
  ['/scm/sales', true, '/dashboard'],
  ['/login /scm/sales', true, '/dashboard'],
  ['/scm/sales /messages', true, '/dashboard'],
  ['/m/count', true, '/m'],
  ['/m', true, '/dashboard'],
  ['/manuals', true, '/dashboard'],
  ['/scm/sales /manuals', true, '/scm/sales'],
])('from %s: %s, then %s', async (addresses, handled, path) => {
  // The router's own word on the unknown address.
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const router = await visit(addresses)
  expect(handleAndroidBack(router, '/dashboard')).toBe(handled)
  // The handler doesn't wait for the navigation it starts.
  await flushPromises()
  expect(router.currentRoute.value.path).toBe(path)
})

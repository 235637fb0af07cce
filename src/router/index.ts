import { createRouter, createWebHistory } from 'vue-router'
import { installGuards } from './guards'
import { staticRoutes } from './routes'

export const router = createRouter({
  history: createWebHistory(),
  routes: staticRoutes(),
  // Together with the new page's first frame: before that, scrolling would have the page laid out once more.
  scrollBehavior: async () => {
    await new Promise(requestAnimationFrame)
    return { top: 0 }
  },
})

installGuards(router)

import { createRouter } from 'vue-router'
import { installGuards } from './guards'
import { createLayeredHistory } from './layeredHistory'
import { staticRoutes } from './routes'

export const router = createRouter({
  history: createLayeredHistory(),
  routes: staticRoutes(),
  // Together with the new page's first frame: before that, scrolling would have the page laid out once more.
  scrollBehavior: async () => {
    await new Promise(requestAnimationFrame)
    return { top: 0 }
  },
})

installGuards(router)

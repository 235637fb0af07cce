import { createRouter, createWebHistory } from 'vue-router'
import { installGuards } from './guards'
import { staticRoutes } from './routes'

export const router = createRouter({
  history: createWebHistory(),
  routes: staticRoutes(),
  scrollBehavior: () => ({ top: 0 }),
})

installGuards(router)

/*
 * Lists the routes that exist whatever the menus hold and, apart from them, the catch-all for
 * addresses that nothing else matches. Pages go through route(), which turns a file's name into a
 * lazy loader and a text key into a title. Titles are translated as the list is built, so the
 * language's texts must be there before that.
 */
import type { RouteRecordRaw } from 'vue-router'
import { translate } from '@/utils/i18n'
import { FIELD_WORK_ROOT } from '@/utils/layout/menus'
import { pageModules } from './menu'

const SCREEN_SHARE_PREFIX = '/screen-share/'
/**
 * loadFirstScreen fetches a page marked so for itself, signed in or not; other addresses give way
 * to the dashboard or the sign-in form.
 */
const isPublic = true

/** A page that isn't part of this build shows the not-found page in its place. */
const page = (file: string) => () => (pageModules[file] ?? pageModules['error/404']!)()

function route(path: string, name: string, file: string, titleKey: string, meta = {}): RouteRecordRaw {
  return {
    path,
    name,
    component: page(file),
    meta: { title: translate(titleKey), ...meta },
  }
}

export const notFoundRoute = (): RouteRecordRaw =>
  route('/:pathMatch(.*)*', 'NotFound', 'error/404', 'route.notFound')

export const staticRoutes = (): RouteRecordRaw[] => [
  route('/cloud-share/:id', 'CloudPublicShare', 'cloud/PublicShare', 'cloud.public.title', { isPublic }),
  route('/contract-sign', 'ContractSign', 'contract-sign/index', 'scm.signing.publicTitle', { isPublic }),
  route('/login', 'Login', 'login/index', 'route.login'),
  route('/im-callback', 'ImCallback', 'login/ImCallback', 'route.imLogin', { isPublic }),
  route('/im-login', 'ImEntry', 'login/ImEntry', 'route.imLogin', { isPublic }),
  route('/manuals', 'OperationManuals', 'manuals/index', 'route.manuals'),
  {
    path: '/',
    name: 'Layout',
    // The children's paths begin with a slash, so they are whole addresses, though the pages
    // appear inside this layout.
    component: () => import('@/components/layout/BasicLayout.vue'),
    redirect: '/dashboard',
    children: [
      {
        path: '/cloud/chat',
        name: 'CloudChatReference',
        // /cloud/index has no record in this list, so a route for it must have been added before
        // this leads anywhere.
        redirect: ({ query }) => ({ path: '/cloud/index', query }),
      },
      { path: '/system/user', name: 'LegacyUserManagement', redirect: '/hr/employee' },
      route('/dashboard', 'Dashboard', 'dashboard/index', 'route.dashboard', { icon: 'HomeOutlined' }),
      route('/profile', 'Profile', 'profile/index', 'route.profile', { icon: 'UserOutlined' }),
      route('/messages', 'Messages', 'messages/index', 'route.messages', { icon: 'BellOutlined' }),
      route(FIELD_WORK_ROOT, 'MobileHome', 'mobile/index', 'route.mobile', { fieldWork: true }),
      route('/chat', 'Chat', 'chat/index', 'route.chat', { icon: 'MessageOutlined' }),
    ],
  },
  route('/screen/:key', 'Screen', 'screen/index', 'route.screen'),
  route(`${SCREEN_SHARE_PREFIX}:token`, 'ScreenShare', 'screen/share', 'route.screen', { isPublic }),
]

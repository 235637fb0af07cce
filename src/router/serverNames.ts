import { namesComeFrom } from '@/utils/i18n'

// Named here, beside the pages' files: whatever names a file is new when that file is, and these change with every new menu.
namesComeFrom({
  'zh-CN': () => import('@/locales/zhNames'),
  'en-US': () => import('@/locales/enNames'),
})

import { loadPageMessages } from '@/utils/i18n'

/**
 * What every page but the sign-in form needs: the modules' texts, the rest of the kit's styles, and the dialogs, which
 * must open without a connection, too.
 */
export async function loadPageSupport(): Promise<void> {
  await Promise.all([loadPageMessages(), import('virtual:kit-rest.css'), import('@/modalKit')])
}

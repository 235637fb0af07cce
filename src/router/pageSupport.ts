import { loadPageMessages } from '@/utils/i18n'

/** What every page but the sign-in form needs: the modules' texts and the rest of the kit's styles. */
export async function loadPageSupport(): Promise<void> {
  await Promise.all([loadPageMessages(), import('virtual:kit-rest.css')])
}

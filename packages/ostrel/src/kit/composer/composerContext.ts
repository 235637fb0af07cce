import { inject, type InjectionKey, type Ref } from 'vue'
import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import type { Kit } from '../services/context'

export type ComposerPanel = '' | 'emoji' | 'more' | 'mention' | 'card' | 'favorite' | 'location'

/** What the parts of one composer share. */
export interface Composer extends Kit {
  conversation: () => ImConversation
  quote: () => ImMessage | null | undefined
  clearQuote: () => void
  /** The one panel or picker that is open. */
  panel: Ref<ComposerPanel>
  /** A message is being handed to the client. */
  sending: Ref<boolean>
  isBlocked: () => boolean
  /** Gives a check that holds until the conversation or the user changes, the group ends or the composer goes. */
  current: () => () => boolean
}

export const COMPOSER_KEY: InjectionKey<Composer> = Symbol('composer')

export function useComposer(): Composer {
  return inject(COMPOSER_KEY)!
}

/** Runs a step whose failure the user is told of, unless they have moved on. */
export async function reporting(
  composer: Composer,
  step: (isCurrent: () => boolean) => unknown,
): Promise<void> {
  const isCurrent = composer.current()
  try {
    await step(isCurrent)
  } catch (failure) {
    if (isCurrent()) composer.toastError(failure)
  }
}

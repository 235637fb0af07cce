/*
 * Gathers the actions that a host adds to the composer or its file menu, and runs the chosen one.
 * Invisible actions are left out, while those not enabled stay in the list as disabled.
 */
import { nextTick } from 'vue'
import { collectActions, type KitAction } from '../../policy'
import type { ComposerContext } from '../services/config'
import { reporting, type Composer } from './composerContext'

export type HostAction = KitAction<ComposerContext>

export function hostActions(
  composer: Composer,
  builder: 'composerActionsBuilder' | 'fileActionsBuilder',
): HostAction[] {
  return collectActions<ComposerContext>(() => composer.config.value[builder]?.(contextOf(composer)))
    .filter(({ id }) => composer.visible(id))
    .map((action) => (composer.enabled(action.id) ? action : { ...action, disabled: true }))
}

export function runHostAction(composer: Composer, action: HostAction): Promise<void> {
  return reporting(composer, async (isCurrent) => {
    // Checked after the tick and also handed to the action, because the conversation or the
    // feature can change while either is waiting.
    const canPerformAction = (feature: string) => isCurrent() && composer.enabled(feature)
    // The click ends first, and its menu closes.
    await nextTick()
    if (canPerformAction(action.id)) await action.run({ ...contextOf(composer), canPerformAction })
  })
}

function contextOf(composer: Composer): ComposerContext {
  const conversation = composer.conversation()
  return { client: composer.client.value, conversation, conversationId: conversation.conversationId }
}

/*
 * Contributes a poll card to group conversations: an action that creates one, a card that opens it
 * and an action that votes on it. The polls themselves live in the `poll` service, which the
 * registry must supply. Creating runs from permission check to service to message, and the
 * message's content is later read back by `pollCard`, on which both the card and the vote action
 * depend.
 */
import { h } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { textOf, type PlainObject } from '../../engine/values'
import { untranslated, type Translate } from '../presentation/wording'
import type { ComposerContext } from '../services/config'
import { contentObject } from '../services/content'
import PluginCard from './PluginCard.vue'
import type { ImPlugin } from './registry'
import type { PluginContext, PluginContribution } from './scope'
import { isRefused, sendPluginMessage } from './sendPluginMessage'

export interface PollService {
  open(pollId: string): unknown
  create(groupId: string): PlainObject | null | undefined | Promise<PlainObject | null | undefined>
  vote(pollId: string): unknown
}

const POLL_CARD = 'x.poll.card'

export function createPollPlugin(newMessageId: () => string, t: Translate = untranslated): ImPlugin {
  return {
    id: 'poll',
    version: '1.0.0',
    apiVersion: 1,
    capabilities: ['poll'],
    messageTypes: [POLL_CARD],
    actionIds: ['poll.create', 'poll.vote'],
    create: (scope) => contribute(scope, newMessageId, t),
  }
}

function contribute(scope: PluginContext, newMessageId: () => string, t: Translate): PluginContribution {
  const label = ({ contentType }: ImMessage) => (contentType === POLL_CARD ? t('[群投票]') : undefined)

  async function call(action: 'open' | 'vote', pollId: string) {
    await scope.service<PollService>('poll')[action](pollId)
    // The scope may have closed while the service worked; the action then fails with
    // `plugin_scope_closed`, although the service has already been called.
    scope.assertActive()
  }

  async function create(context: ComposerContext, groupId: string) {
    if (isRefused(context, 'poll.create')) return
    const poll = await scope.service<PollService>('poll').create(groupId)
    scope.assertActive()
    // Permission is asked again because it may have changed during the wait. A service that gives
    // no poll ends the action without a message.
    if (!poll || isRefused(context, 'poll.create')) return
    // `schemaVersion` comes last so that a field of that name in the service's answer can't
    // replace it; `pollCard` accepts no other version.
    await sendPluginMessage(context, POLL_CARD, { ...poll, schemaVersion: 1 }, newMessageId())
  }

  return {
    renderers: {
      [POLL_CARD]({ message }, renderDefault) {
        const card = pollCard(message)
        // A card of another version or with missing fields is left to the default drawing.
        if (!card) return renderDefault()
        return h(PluginCard, { icon: 'multi', title: card.title, open: () => call('open', card.id) })
      },
    },
    preview: label,
    quote: ({ message }) => label(message),
    composerActions({ conversation }) {
      // Taken when the action is built, so the poll is created for this group whatever context
      // `run` receives later.
      const groupId = conversation?.groupId
      return groupId
        ? [{ id: 'poll.create', label: t('群投票'), run: (context) => create(context, groupId) }]
        : []
    },
    messageActions({ conversation, message }) {
      const card = pollCard(message)
      if (!card || !conversation?.groupId || message.sdkStatus === 'revoked') return []
      const run = (context: ComposerContext) =>
        isRefused(context, 'poll.vote') ? undefined : call('vote', card.id)
      return [{ id: 'poll.vote', label: t('投票'), run }]
    },
  }
}

function pollCard(message: ImMessage): { id: string; title: string } | undefined {
  if (message.contentType !== POLL_CARD) return undefined
  const { schemaVersion, id, title } = contentObject(message.content)
  // The version is compared as text because `textOf` is how numbers from parsed content are read.
  // The id and title must be real strings, since they go straight to the service and the card.
  const isCard = textOf(schemaVersion) === '1' && typeof id === 'string' && typeof title === 'string'
  return isCard ? { id, title } : undefined
}

/*
 * Adds locations to the chat: a card and a preview for messages of type "loc", and a composer
 * action that picks and sends one. The map itself comes from the host as the service "map", looked
 * up in the scope at each use. After each wait for that service the scope is checked again, as it
 * may have closed meanwhile.
 */
import { h } from 'vue'
import { publicValue } from '../../engine/codecs'
import { textOf, type PlainObject } from '../../engine/values'
import { untranslated, type Translate } from '../presentation/wording'
import { contentObject } from '../services/content'
import PluginCard from './PluginCard.vue'
import type { ImPlugin } from './registry'
import { isRefused, sendPluginMessage } from './sendPluginMessage'

export interface MapService {
  open(location: PlainObject): unknown
  /**
   * Null or undefined means that no place was chosen, and nothing is sent.
   */
  pick(): PlainObject | null | undefined | Promise<PlainObject | null | undefined>
}

export function createMapPlugin(newMessageId: () => string, t: Translate = untranslated): ImPlugin {
  return {
    id: 'map',
    version: '1.0.0',
    apiVersion: 1,
    capabilities: ['map'],
    actionIds: ['map.pick'],
    create: (scope) => ({
      renderers: {
        loc({ message }) {
          const location = publicValue(contentObject(message.content)) as PlainObject
          async function open() {
            await scope.service<MapService>('map').open(location)
            scope.assertActive()
          }
          return h(PluginCard, { icon: 'location', title: textOf(location.title) || t('[位置]'), open })
        },
      },
      // Undefined for other types passes the question on to the next plugin or the host.
      preview: ({ contentType }) => (contentType === 'loc' ? t('[位置]') : undefined),
      composerActions: () => [
        {
          id: 'map.pick',
          label: t('位置'),
          async run(context) {
            if (isRefused(context, 'map.pick')) return
            const location = await scope.service<MapService>('map').pick()
            scope.assertActive()
            // Asked a second time because picking may take long, and sending may have been refused
            // since.
            if (!location || isRefused(context, 'map.pick')) return
            await sendPluginMessage(context, 'loc', location, newMessageId())
          },
        },
      ],
    }),
  }
}

import { defineAsyncComponent } from 'vue'

export {
  assertFeature,
  directoryUsers,
  featureAvailability,
  featureEnabled,
  featureVisible,
  oncePerClient,
  resolveFeaturePolicy,
  type KitAction,
} from '../policy'
export { default as ImChatComposer } from './composer/ImChatComposer.vue'
export { default as ImConversationList } from './conversations/ImConversationList.vue'
export { createKitTextTranslator, KIT_TEXTS_EN } from './english'
export { createDefaultFavoritesProvider } from './favourites/provider'
export { default as ImChat } from './ImChat.vue'
export { createGeoVisMapProvider } from './location/provider'
export { fileReference, mediaLink } from './media/addresses'
export { default as ImMessageList } from './messages/ImMessageList.vue'
export { createIncomingMessageNotice, notificationConversation } from './notice'
export { default as ImFeatureActions } from './plugins/ImFeatureActions.vue'
export { createMapPlugin, type MapService } from './plugins/mapPlugin'
export { pluginUIKitConfig } from './plugins/mergeConfig'
export { createPollPlugin, type PollService } from './plugins/pollPlugin'
export { PluginRegistry, type ImPlugin } from './plugins/registry'
export { usePluginUIKitConfig } from './plugins/usePluginConfig'
export { directoryAccount } from './presentation/people'
export { messageConversationPreview, messagePreview } from './presentation/preview'
export type * from './services/config'
export { loadDirectoryUsers } from './services/directory'
export { takeOverUnsent, uploadQueueFor } from './services/unsent'
export { default as ImFormField } from './widgets/ImFormField.vue'

// Loaded when first shown, so that they cost nothing to a host that doesn't use them.
export const ImContacts = defineAsyncComponent(() => import('./contacts/ImContacts.vue'))
export const ImGroupPanel = defineAsyncComponent(() => import('./groups/ImGroupPanel.vue'))
export const ImFavoritesView = defineAsyncComponent(() => import('./favourites/ImFavoritesView.vue'))
export const ImFavoriteRow = defineAsyncComponent(() => import('./favourites/ImFavoriteRow.vue'))
export const ImFavoritePreview = defineAsyncComponent(() => import('./favourites/ImFavoritePreview.vue'))
export const ImProviderDirectory = defineAsyncComponent(() => import('./widgets/ImProviderDirectory.vue'))

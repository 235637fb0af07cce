// What a host lends the kit, each in its plainest form.
import {
  createMapPlugin,
  createPollPlugin,
  PluginRegistry,
  type DraftPersistence,
  type FeatureActionContext,
  type ImPlugin,
  type MapService,
  type PollService,
} from '../kit'
import type { Translate } from '../kit/presentation/wording'
import type { ScreenshotCapability } from '../kit/screenshot/capability'
import { randomId } from '../kit/services/content'
import { actionToast } from '../kit/services/toast'

/**
 * All drafts of a user lie under one key as a single JSON object, so each save reads and rewrites
 * the whole of it. An unknown id loads as undefined.
 */
export function storedDrafts(userId: string): DraftPersistence {
  const key = `ostrel-host-drafts:${userId}`
  const all = () => JSON.parse(localStorage.getItem(key) ?? '{}')
  const save = (id: string, draft: unknown) =>
    localStorage.setItem(key, JSON.stringify({ ...all(), [id]: draft }))
  return {
    load: (id) => all()[id],
    save,
    // JSON leaves out undefined values, so saving one removes the entry: `{ a: 1, b: undefined }`
    // is stored as `{"a":1}`.
    remove: (id) => save(id, undefined),
    clear: () => localStorage.removeItem(key),
  }
}

export const screenCapture: ScreenshotCapability = {
  async capture() {
    const video = document.createElement('video')
    // This stands before the `try` because a refused request leaves no stream to stop.
    const stream = await navigator.mediaDevices.getDisplayMedia({ video: true })
    try {
      video.srcObject = stream
      await video.play()
      // The picture is one frame of the playing video, taken before `finally` ends the sharing.
      return await createImageBitmap(video)
    } finally {
      // Runs after a failure too; otherwise the screen would stay shared.
      for (const track of stream.getTracks()) track.stop()
    }
  },
  copy: (png) => navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]),
}

/** Adds an action to conversations, people and groups: it copies their id. */
function createCopyPlugin(t: Translate): ImPlugin {
  function actions({ target }: FeatureActionContext) {
    const { conversationId, groupId, userId } = target as Record<string, string | undefined>
    // The first id present wins, so a target with both a conversation and a group id gives the
    // conversation's. Without any id there is no action.
    const id = conversationId ?? groupId ?? userId
    async function run() {
      await navigator.clipboard.writeText(id!)
      actionToast(t('已复制'))
    }
    return id ? [{ id: 'copy.id', label: `${t('复制')} ID`, icon: 'copy', run }] : []
  }
  const featureActions = { conversation: actions, contact: actions, group: actions }
  return {
    id: 'copy',
    version: '1.0.0',
    apiVersion: 1,
    actionIds: ['copy.id'],
    create: () => ({ featureActions }),
  }
}

/** The map plug-in takes over from the kit's own location screens, so it is there only on request. */
export function createPlugins(t: Translate, withMap: boolean): PluginRegistry {
  // Votes live in memory for as long as this registry's services do. A set holds an id once, so
  // the toast shows 0 before voting and 1 after, however often one votes.
  const votes = new Set<string>()
  const poll: PollService = {
    create() {
      const title = window.prompt(t('群投票'))
      // A cancelled or empty prompt creates no poll.
      return title ? { id: randomId(), title } : undefined
    },
    open: (id) => actionToast(`${t('投票')}: ${Number(votes.has(id))}`),
    vote(id) {
      votes.add(id)
      poll.open(id)
    },
  }
  const map: MapService = {
    open: ({ latitude, longitude }) => actionToast(`${latitude}, ${longitude}`),
    pick() {
      const title = window.prompt(t('位置'))
      // The typed title also serves as the address, and the coordinates are the same for every
      // pick.
      return title ? { title, address: title, latitude: 31.2304, longitude: 121.4737 } : undefined
    },
  }
  const plugins = [
    createPollPlugin(randomId, t),
    createCopyPlugin(t),
    ...(withMap ? [createMapPlugin(randomId, t)] : []),
  ]
  // Both services are handed over in any case; `withMap` decides only whether the map plug-in is
  // there.
  return new PluginRegistry(plugins, { poll, map })
}

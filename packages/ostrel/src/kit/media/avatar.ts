/*
 * Builds an avatar as one of two nodes: a plain span with the initial, or the cached image, which
 * gets the same initial as its fallback and the same tone.
 */
import { h, type VNode } from 'vue'
import { isMediaUrl } from '../presentation/content'
import { initialOf } from '../presentation/conversationRow'
import type { KitClient } from '../services/config'
import './avatar.css'
import OslCachedMediaImage from './OslCachedMediaImage.vue'

const TONES = 7

/** The picture of a person, group or conversation; the name's initial where there is none or it fails. */
export function renderAvatar(
  name: string | null | undefined,
  url: string | null | undefined,
  client?: KitClient | null,
  objectId?: string | null,
  cssClass = 'osl-avatar',
): VNode {
  const initial = initialOf(name)
  // The shift keeps the sum an unsigned 32-bit number, so the tone is never negative: 'ab' gives
  // 97 * 31 + 98 = 3105, and 3105 % 7 = 4.
  const hash = [...(name ?? '')].reduce((sum, character) => (sum * 31 + character.charCodeAt(0)) >>> 0, 0)
  const tone = hash % TONES
  if (!client || !isMediaUrl(url)) {
    return h('span', { class: cssClass, 'data-tone': tone, 'aria-hidden': 'true' }, initial)
  }
  return h(OslCachedMediaImage, {
    client,
    url,
    objectId: objectId || url,
    imageClass: cssClass,
    fallbackText: initial,
    resolve: false,
    'data-tone': tone,
  })
}

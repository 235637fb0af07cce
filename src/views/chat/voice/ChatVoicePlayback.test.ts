/*
 * Checks what the voice player does with an address that arrives after its message has changed.
 * The answer of the media service is held back with a deferred promise, so the props can be
 * replaced between the click and the answer.
 */
import { flushPromises, mount } from '@vue/test-utils'
import type { ImMessage } from 'ostrel'
import type { KitClient } from 'ostrel/kit'
import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { deferred } from '@/composables/testing'
import ChatVoicePlayback from './ChatVoicePlayback.vue'

const address = (signature: string) => `https://files.test/voice?signature=${signature}`
const voice = (ossId: string, signature: string) => ({
  message: { clientMsgId: 'm', content: JSON.stringify({ ossId, url: address(signature) }) } as ImMessage,
  sourceUrl: address(signature),
})

it.each([
  ['plays on when its address is signed anew', '1', 1],
  ['drops the answer for another file', '2', 0],
])('%s', async (_title, nextFile, plays) => {
  const play = vi.fn()
  const answer = deferred<{ url: string }>()
  const client = { getSessionSnapshot: () => ({ userId: 'me' }), media: { resolve: () => answer.promise } }
  const wrapper = mount(ChatVoicePlayback, {
    props: {
      client: client as unknown as KitClient,
      ...voice('1', 'old'),
      renderDefault: () => h('button', { class: 'osl-voice-message', onClick: play }),
    },
  })
  // The click starts resolving file 1 under the old signature, and the new props come before the
  // answer. The order matters: resolved earlier, the answer would meet no change.
  await wrapper.get('button').trigger('click')
  await wrapper.setProps(voice(nextFile, 'new'))
  answer.resolve({ url: 'blob:1' })
  await flushPromises()
  expect(play).toHaveBeenCalledTimes(plays)
  // For file 1 the answer still fits and the button gets 'blob:1'; for file 2 it keeps that file's
  // own new address.
  expect(wrapper.get('button').attributes('url')).toBe(plays ? 'blob:1' : address('new'))
})

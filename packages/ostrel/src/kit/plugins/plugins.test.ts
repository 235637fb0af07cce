/*
 * Covers the checks made when a registry is built, the cleanup of a scope, and the poll action's
 * way from registry to sent message. The last case mounts a component, since the composable needs
 * a setup context, and drives it with connection states from a fake client. Its scope opens and
 * closes asynchronously, so each change of state is followed by a flush.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { normalizeConversation } from '../../engine/codecs'
import { fakeKitClient } from '../services/testing'
import { createPollPlugin } from './pollPlugin'
import { PluginRegistry, type ImPlugin } from './registry'
import { usePluginUIKitConfig } from './usePluginConfig'

const plugin = (fields: Partial<ImPlugin> = {}): ImPlugin => ({
  id: 'a',
  version: '1',
  apiVersion: 1,
  create: () => ({}),
  ...fields,
})

// `toString` is inherited by plain objects, so the second case passes only if capabilities are
// looked up as own properties. `x.A.card` fails on its capital letter, and `poll.vote` because the
// plug-in's id is `a`.
it.each([
  [[plugin(), plugin()], 'invalid_or_duplicate_plugin:a'],
  [[plugin({ capabilities: ['toString'] })], 'plugin_capability_missing:toString'],
  [[plugin({ messageTypes: ['x.A.card'] })], 'plugin_message_type_conflict:x.A.card'],
  [[plugin({ actionIds: ['poll.vote'] })], 'plugin_action_conflict:poll.vote'],
])('refuses the faulty plug-ins %#', (plugins, failure) => {
  expect(() => new PluginRegistry(plugins)).toThrow(failure)
})

it('cleans up newest first, past a failure', async () => {
  const registry = new PluginRegistry([plugin()])
  const { context } = registry.openScope('page', 'chat', '1')
  const order: number[] = []
  context.defer(() => order.push(1))
  context.defer(() => Promise.reject(new Error('stuck')))
  context.defer(() => order.push(3))
  await expect(registry.endSession('1')).rejects.toThrow('plugin_cleanup_failed')
  // The rejected cleanup stood between these two, so 1 shows that the loop went on after it.
  expect(order).toEqual([3, 1])
  expect(() => context.defer(vi.fn())).toThrow('plugin_scope_closed')
})

it('offers a poll in groups, and only while connected', async () => {
  const { client, emit, sent } = fakeKitClient()
  const poll = { create: () => ({ id: 'p', title: 'Lunch' }) }
  const pluginRegistry = new PluginRegistry([createPollPlugin(() => 'm1')], { poll })
  let config!: ReturnType<typeof usePluginUIKitConfig>
  mount({
    setup() {
      config = usePluginUIKitConfig(
        () => ({ pluginRegistry }),
        () => client,
        () => 'chat',
      )
      return () => h('div')
    },
  })
  const group = {
    client,
    conversationId: 'g_7',
    conversation: normalizeConversation({ conversationId: 'g_7', groupId: '7' }),
  }
  const actions = (context = group) => config.value.composerActionsBuilder?.(context) ?? []
  const become = (state: 'connected' | 'disconnected') => {
    emit('connectionState', { state, reconnectAttempt: 0 })
    return flushPromises()
  }
  await flushPromises()
  expect(actions({ ...group, conversation: { ...group.conversation, groupId: null } })).toEqual([])
  // Kept from the first scope, to be run after that scope has closed.
  const [stale] = actions()

  await become('disconnected')
  expect(actions()).toEqual([])
  await become('connected')
  await expect(stale.run(group)).rejects.toThrow('plugin_scope_closed')
  // Refused, so it must send nothing: the single entry expected below belongs to the next run.
  await actions()[0].run({ ...group, canPerformAction: () => false })
  await actions()[0].run(group)
  expect(sent('sendMessage')).toMatchObject([{ message: { groupId: '7', contentType: 'x.poll.card' } }])
})

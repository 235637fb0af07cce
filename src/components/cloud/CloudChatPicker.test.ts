/*
 * Clicks through the picker as a user would and checks which requests reach the client.
 * `openPicker` puts prepared answers behind get, post and delete and opens the dialog for target
 * 77; `choose` and `send` then click in it, and the tests read the recorded calls. Each post uses
 * up one status, so the list has to cover the presses that get through.
 */
import { DOMWrapper, flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import CloudChatPicker from './CloudChatPicker.vue'

/**
 * Only the first file can be managed, so it can go out with the role viewer, while the second is
 * left with none.
 */
const records = [
  { id: 1, name: '合同.pdf', canManage: true, permissions: { read: true, download: true } },
  { id: 2, name: '报价.pdf', permissions: { read: true } },
]
const page = () => new DOMWrapper(document.body)

async function click(selector: string, index = 0) {
  await page().findAll(selector)[index]!.trigger('click')
  await flushPromises()
}
const choose = (index: number) => click('.ant-table-row input', index)
const send = () => click('.ant-modal-footer .ant-btn-primary')

async function openPicker(statuses: string[], isStillCurrent = () => true) {
  vi.spyOn(apiClient, 'get').mockResolvedValue({ spaces: [], records })
  const post = vi
    .spyOn(apiClient, 'post')
    .mockImplementation(async () => ({ referenceId: 'r1', status: statuses.shift() }))
  const remove = vi.spyOn(apiClient, 'delete').mockResolvedValue(null)
  await mount(CloudChatPicker, { attachTo: document.body }).vm.open({ targetId: '77' }, isStillCurrent)
  await flushPromises()
  return { post, remove }
}

it('repeats one task until another file is chosen, and takes the failed one back', async () => {
  // Press one creates r1, press two repeats the same request because r1 is still sending, press
  // three retries r1 because it has failed, and the last press creates anew for file 2.
  const { post, remove } = await openPicker(['sending', 'failed', 'failed', 'sent'])
  await choose(0)
  for (let press = 0; press < 3; press++) await send()
  await choose(1)
  await send()

  const [first, again, retry, other] = post.mock.calls
  expect(first![1]).toMatchObject({ fileId: 1, conversationType: 'PRIVATE', targetId: '77', role: 'viewer' })
  expect(again).toEqual(first)
  expect(retry![0]).toBe('/cloud/chat/references/r1/retry')
  expect(remove.mock.calls).toEqual([['/cloud/chat/references/r1']])
  expect(other![1]).toMatchObject({ fileId: 2, role: 'none' })
  expect(other![1]).not.toHaveProperty('requestId', (first![1] as { requestId: string }).requestId)
})

it('sends nothing into a conversation that the user has left', async () => {
  let isCurrent = true
  const { post } = await openPicker(['sent'], () => isCurrent)
  await choose(0)
  isCurrent = false
  await send()
  expect(post).not.toHaveBeenCalled()
})

/*
 * Opens the preview of a file card with a click, then feeds the card two later states of the same
 * message. Being read must not close the preview; being revoked must, since the file has then been
 * taken back.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { fakeClient, message } from '../messages/testing'
import OslFileMessage from './OslFileMessage.vue'

it('leaves an open file open when it has been read, until it is revoked', async () => {
  const own = message(1, { contentType: 'file', sdkStatus: 'sent' })
  const card = mount(OslFileMessage, {
    props: { client: fakeClient().client, message: own, fileName: '报告.pdf' },
    attachTo: document.body,
  })
  const isOpen = () => !!document.querySelector('[aria-label="文件预览 报告.pdf"]')
  const become = async (sdkStatus: 'read' | 'revoked') => {
    await card.setProps({ message: { ...own, sdkStatus } })
    await flushPromises()
  }
  await card.get('button').trigger('click')
  await become('read')
  expect(isOpen()).toBe(true)
  await become('revoked')
  expect(isOpen()).toBe(false)
})

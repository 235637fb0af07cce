/*
 * Checks how the attachment panel uploads, deletes and lists files while requests fail, arrive
 * late or meet a changed record. `mountPanel` mocks the list and mounts the panel for one record,
 * `choose` feeds files into its input, and `names` reads what is listed. Deferred promises let a
 * test settle an upload after it has switched the record or unmounted the panel.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { markHandled } from '@/api/client'
import * as api from '@/api/system/file'
import { deferred } from '@/composables/testing'
import { message, modal } from '@/ui'
import AttachmentPanel from './AttachmentPanel.vue'

/**
 * The size of 1536 bytes reads as 1.5 KB, and the missing creator as a dash.
 */
const attachment = (id: number, fileName: string): api.Attachment => ({
  id,
  fileName,
  fileSize: 1536,
  createByName: null,
  createTime: '2025-03-01 09:00:00',
})

async function mountPanel(bizId?: number, files: api.Attachment[] = []) {
  const list = vi.spyOn(api, 'listAttachments').mockResolvedValue(files)
  const panel = mount(AttachmentPanel, { props: { bizType: 'scm_sales', bizId, editable: true } })
  await flushPromises()
  return { panel, list, names: () => panel.findAll('.name').map((name) => name.text()) }
}

async function choose(panel: Awaited<ReturnType<typeof mountPanel>>['panel'], ...files: [string, number][]) {
  const input = panel.get('input')
  const chosen = files.map(([name, size]) =>
    Object.defineProperty(new File([], name), 'size', { value: size }),
  )
  // A script can't fill the input's `files` with a plain array, so the property is replaced on the
  // element; `configurable` lets a later call replace it again.
  Object.defineProperty(input.element, 'files', { value: chosen, configurable: true })
  await input.trigger('change')
}

test('files over the limit are named and stay out, the others go up', async () => {
  const { panel, list, names } = await mountPanel(7, [attachment(1, '合同.pdf')])
  // A reload and the answer to the upload both bring attachment 2, so the expected names hold
  // whichever the panel shows.
  list.mockResolvedValue([attachment(1, '合同.pdf'), attachment(2, '刚好.zip')])
  expect(panel.get('small').text()).toBe('1.5 KB · - · 2025-03-01 09:00:00')
  const upload = vi
    .spyOn(api, 'uploadAttachment')
    .mockImplementation(async (_type, _id, { name }) => attachment(2, name))
  const warning = vi.spyOn(message, 'warning')
  const limit = 20 * 1024 * 1024
  // The limit itself is allowed: 20971520 bytes go up, and one byte more only brings the warning.
  await choose(panel, ['太大.zip', limit + 1], ['刚好.zip', limit])
  await flushPromises()
  expect(warning.mock.calls).toEqual([['太大.zip 超过 20MB']])
  expect(upload).toHaveBeenCalledExactlyOnceWith(
    'scm_sales',
    7,
    expect.objectContaining({ name: '刚好.zip' }),
  )
  expect(names()).toEqual(['合同.pdf', '刚好.zip'])
})

test('a failed upload changes nothing, and a late one never shows up at another record', async () => {
  const { panel, names } = await mountPanel(7, [attachment(1, '合同.pdf')])
  // Keeps the error of the failed upload, should it reach Vue's handler, from failing the test.
  panel.vm.$.appContext.config.errorHandler = () => undefined
  const [cutOff, late] = [deferred<api.Attachment>(), deferred<api.Attachment>()]
  vi.spyOn(api, 'uploadAttachment').mockReturnValueOnce(cutOff.promise).mockReturnValueOnce(late.promise)
  await choose(panel, ['a.txt', 1], ['b.txt', 1])
  expect(panel.get('button').classes()).toContain('ant-btn-loading')
  // The error goes through `markHandled` first, so the upload is rejected with what that promise
  // is rejected with.
  markHandled(new Error()).catch(cutOff.reject)
  await flushPromises()
  expect(names()).toEqual(['合同.pdf'])

  // Record 8 has no files, so a name in its list could only come from the upload begun for record
  // 7.
  vi.spyOn(api, 'listAttachments').mockResolvedValue([])
  await panel.setProps({ bizId: 8 })
  late.resolve(attachment(3, 'b.txt'))
  await flushPromises()
  expect(names()).toEqual([])
  expect(panel.get('button').classes()).not.toContain('ant-btn-loading')
})

test('a file that is on its way when the panel closes arrives, and its user is told', async () => {
  const told = vi.spyOn(message, 'success').mockReturnValue(undefined as never)
  const { panel } = await mountPanel(7)
  const late = deferred<api.Attachment>()
  vi.spyOn(api, 'uploadAttachment').mockReturnValue(late.promise)
  await choose(panel, ['合同.pdf', 1])
  // Unmounting comes before the upload settles, so the message must not depend on the panel still
  // being there.
  panel.unmount()
  late.resolve(attachment(3, '合同.pdf'))
  await flushPromises()
  expect(told).toHaveBeenCalledWith('合同.pdf 已上传')
})

test('a file that a colleague has deleted leaves the list when it is deleted again', async () => {
  const { panel, list, names } = await mountPanel(7, [attachment(1, '合同.pdf')])
  panel.vm.$.appContext.config.errorHandler = () => undefined
  const refusal = Object.assign(new Error('记录不存在'), { code: 404, handled: true })
  vi.spyOn(api, 'deleteAttachment').mockRejectedValue(refusal)
  list.mockResolvedValue([])
  // Agrees at once, as if the user had pressed OK. The refused deletion may reject `onOk`, which
  // is caught here so that it doesn't end as an unhandled rejection.
  vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => {
    Promise.resolve(onOk?.()).catch(() => undefined)
    return () => undefined
  })
  await panel.get('[aria-label="删除 合同.pdf"]').trigger('click')
  await flushPromises()
  expect(names()).toEqual([])
})

test('a new record has no files and asks for none', async () => {
  const { panel, list } = await mountPanel()
  expect(list).not.toHaveBeenCalled()
  expect(panel.text()).toContain('暂无附件')
  expect(panel.get('button').attributes()).toHaveProperty('disabled')
})

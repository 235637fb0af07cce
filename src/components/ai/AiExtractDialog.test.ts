/*
 * Mounts the extraction dialog on the document body with a mocked request and follows one user
 * through it: an empty try, a closed and reopened dialog, a pasted file, a refused close and the
 * handover. The mocked discard question answers no. Each step builds on the state that the one
 * before left, so their order matters.
 */
import { DOMWrapper, flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { extractDocument, type AiExtraction } from '@/api/ai/extract'
import { deferred } from '@/composables/testing'
import { confirmDiscard } from '@/stores/unsavedForms'
import AiExtractDialog from './AiExtractDialog.vue'

vi.mock('@/api/ai/extract')
vi.mock('@/stores/unsavedForms', async (original) => ({
  ...(await original<object>()),
  confirmDiscard: vi.fn(async () => false),
}))

test('shows only the answer that the open dialog asked for, and hands that over', async () => {
  const answer = (name: string): AiExtraction => ({
    form: 'material',
    route: '/wms/material',
    label: '物料',
    source: 'text',
    warnings: [],
    extracted: {
      name,
      spec: '',
      none: [],
      items: [
        { qty: 1, gone: null },
        { odd: '<b>2</b>', qty: null },
      ],
    },
  })
  // Held open by hand, so that the first answer can arrive after the second.
  const slow = deferred<AiExtraction>()
  const request = vi
    .mocked(extractDocument)
    .mockReturnValueOnce(slow.promise)
    .mockResolvedValueOnce(answer('新的'))
  const dialog = mount(AiExtractDialog, {
    props: { target: 'wms.material', title: '物料', open: true },
    attachTo: document.body,
  })
  const page = new DOMWrapper(document.body)
  async function go(text?: string) {
    await flushPromises()
    if (text) await page.get('textarea').setValue(text)
    await page.get('.ant-btn-primary').trigger('click')
    await flushPromises()
  }

  await go()
  // Without text or file the button sends no request.
  expect(request).not.toHaveBeenCalled()
  await go('旧的')
  await dialog.setProps({ open: false })
  await dialog.setProps({ open: true })
  await flushPromises()
  const file = { kind: 'file', getAsFile: () => new File(['新的'], 'order.txt') }
  await page.get('.extract-input').trigger('paste', { clipboardData: { items: [file] } })
  await go()
  // The answer to the request made before closing comes last and must not replace the newer one.
  slow.resolve(answer('旧的'))
  await flushPromises()
  expect(page.get('.ant-descriptions').text()).toBe('名称新的')
  // `gone` is null wherever it occurs and gets no column; `qty` is null in one row only and keeps
  // its own.
  expect(page.findAll('.ant-table-thead th').map((head) => head.text())).toEqual(['#', '数量', 'odd'])
  expect(page.text()).toContain('<b>2</b>')

  // It took minutes to read.
  await page.get('.ant-modal-close').trigger('click')
  await flushPromises()
  expect([vi.mocked(confirmDiscard).mock.calls.length, dialog.emitted('update:open')]).toEqual([1, undefined])

  // With a result on show, the same primary button hands it over.
  await go()
  expect(dialog.emitted('result')).toEqual([[answer('新的')]])
})

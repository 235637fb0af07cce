/*
 * Checks that a contract whose PDF cannot be opened leads to an error text and a download link,
 * with the PDF library mocked.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { openPdf } from '@/components/common/pdfLibrary'
import ContractPdfPreview from './ContractPdfPreview.vue'

vi.mock('@/components/common/pdfLibrary')

it('leads from a contract that cannot be shown to its download', async () => {
  // Keeps the expected error off the console and records it for the check below.
  const report = vi.spyOn(console, 'error').mockReturnValue()
  const error = new Error('Invalid PDF structure')
  // Stands in for the library's loading task, with a promise that rejects and a destroy that does
  // nothing.
  vi.mocked(openPdf).mockReturnValue({
    promise: Promise.reject(error),
    destroy: async () => undefined,
  } as unknown as ReturnType<typeof openPdf>)
  const wrapper = mount(ContractPdfPreview, { props: { file: new Blob(['?']), downloadable: true } })
  await vi.waitFor(() => expect(report).toHaveBeenCalledWith('Contract PDF preview failed', error))
  await flushPromises()
  expect(wrapper.get('.ant-alert-error').text()).toBe('合同预览失败，请下载 PDF 查看。')
  expect(wrapper.get('a[download]').attributes('href')).toMatch(/^blob:/)
})

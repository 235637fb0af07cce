/*
 * Checks the print preview from outside: a test opens it through the composable and looks at what
 * the mounted dialog put into the document body. Both tests share the one printPreview state, so
 * the first closes its preview again. Desktop gets an iframe, a phone gets drawn pages.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { openPrintPreview, printPreview } from '@/composables/print/preview'
import PrintPreview from './PrintPreview.vue'

declare const happyDOM: { settings: { enableIframePageLoading: boolean } }

test('shows one PDF after the other and leaves no address behind', async () => {
  happyDOM.settings.enableIframePageLoading = true
  const urls = new Set<string>()
  let count = 0
  // The set holds the addresses given out and not yet revoked. The counter makes them differ, so
  // about:blank#1 can be told from about:blank#2.
  vi.spyOn(URL, 'createObjectURL').mockImplementation(() => {
    const url = `about:blank#${++count}`
    urls.add(url)
    return url
  })
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((url) => urls.delete(url))
  const wrapper = mount(PrintPreview, { attachTo: document.body, global: { stubs: { transition: false } } })
  expect(document.querySelector('iframe')).toBeNull()

  openPrintPreview(new Blob(['1']), '采购订单 PO-1')
  openPrintPreview(new Blob(['2']), '')
  await flushPromises()
  // Two were opened, but one address is left: the second opening has to revoke the first.
  expect([...urls]).toEqual([printPreview.url])
  expect(document.querySelector('iframe')!.getAttribute('src')).toBe(printPreview.url)
  expect(document.querySelector('a[download]')!.getAttribute('download')).toBe('打印.pdf')

  document.querySelector<HTMLElement>('.ant-modal-close')!.click()
  // The address goes some time after the click, hence the wait.
  await vi.waitFor(() => expect(urls.size).toBe(0))
  expect(printPreview).toMatchObject({ open: false, url: '' })
  wrapper.unmount()
})

test('phones, which show no PDF file within a page, get its pages drawn and the file itself', async () => {
  // Answers yes to whatever media query is asked, which puts the component on its phone path.
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {}, removeEventListener() {} }))
  const stubs = { transition: false, PdfView: { props: ['src'], template: '<p class="pages">{{ src }}</p>' } }
  mount(PrintPreview, { attachTo: document.body, global: { stubs } })
  openPrintPreview(new Blob(['1']), '采购订单 PO-1')
  await flushPromises()
  expect(document.querySelector('iframe')).toBeNull()
  expect(document.querySelector('.pages')!.textContent).toBe(printPreview.url)
  const buttons = [...document.querySelectorAll('.ant-modal-footer .ant-btn')]
  expect(buttons.map((button) => button.textContent.trim())).toEqual(['下载 PDF'])
})

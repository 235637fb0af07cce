/*
 * Guards unsaved text in the preview's editor against changes to the entry it shows. The stored
 * content comes from a mocked request, so the textarea starts out with 'Stored'.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { shallowReactive } from 'vue'
import { expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import PreviewBody from './PreviewBody.vue'

it('keeps what is typed when the list behind it learns something about the file', async () => {
  vi.spyOn(apiClient, 'get').mockImplementation(async () => new Blob(['Stored']) as never)
  // Reactive like an entry in the list: setting `star` below notifies the mounted preview,
  // although the file object stays the same.
  const file = shallowReactive({
    id: 1,
    name: 'note.txt',
    kind: 'FILE',
    spaceId: 1,
    parentId: 1,
    star: false,
    permissions: { read: true, update: true },
  })
  const preview = mount(PreviewBody, { props: { file, edit: true } })
  await vi.waitFor(() => expect(preview.find('textarea').exists()).toBe(true))
  await preview.get('textarea').setValue('Typed')
  file.star = true
  await flushPromises()
  expect(preview.find('textarea').exists() && preview.get('textarea').element.value).toBe('Typed')
})

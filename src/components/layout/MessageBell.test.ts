/*
 * Follows a click on a message in the bell's list while the server's reply to the read note is
 * held back. The router has to move at once, and the late reply must neither move it again nor
 * refresh twice.
 */
import { DOMWrapper, flushPromises, mount } from '@vue/test-utils'
import { expect, it, onTestFinished, vi } from 'vitest'
import { apiClient } from '@/api/client'
import { deferred, testRouter } from '@/composables/testing'
import { noteShown } from '@/utils/stored'
import MessageBell from './MessageBell.vue'

it('leads to what a message is about before the server has noted that it was read, and only once', async () => {
  const records = [{ id: 1, title: '待审批', category: 'APPROVAL', link: '/workflow/todo', createTime: '' }]
  vi.spyOn(apiClient, 'get').mockImplementation(async (url) =>
    url === '/system/message' ? { records, total: 1 } : [],
  )
  // Stays open until the test resolves it, so the navigation checked before that can't have waited
  // for it.
  const noted = deferred<null>()
  vi.spyOn(apiClient, 'put').mockReturnValue(noted.promise)
  const router = testRouter()
  const bell = mount(MessageBell, {
    props: { count: 1 },
    global: { plugins: [router] },
    attachTo: document.body,
  })
  await bell.get('button').trigger('click')
  await vi.waitFor(() => expect(document.body.textContent).toContain('待审批'))
  await new DOMWrapper(document.body).get('li > button').trigger('click')
  await flushPromises()
  expect(router.currentRoute.value.path).toBe('/workflow/todo')

  // Stands for the page on display; the second click on the same message has to renew it, as its
  // path is already open.
  const renew = vi.fn(async () => true)
  onTestFinished(noteShown({ renew }))
  await bell.get('button').trigger('click')
  // Tries again until the list is there, because get throws while the button is missing.
  await vi.waitFor(() => new DOMWrapper(document.body).get('li > button').trigger('click'))
  expect(renew, 'the page is open already').toHaveBeenCalledOnce()

  // The user has moved on before the reply comes, and must stay there.
  await router.push('/dashboard')
  noted.resolve(null)
  await flushPromises()
  expect(router.currentRoute.value.path).toBe('/dashboard')
  expect(bell.emitted('refresh')).toHaveLength(1)
})

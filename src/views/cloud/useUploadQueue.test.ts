/*
 * Runs the upload queue against a mocked API client and reads the calls it makes to see which
 * sessions, chunks and completions were asked for. Files are 5 bytes and sessions have three
 * chunks of 2 bytes, so a full upload takes three puts.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import { deferred, mountComposable } from '@/composables/testing'
import { useUploadQueue } from './useUploadQueue'

const PLACE = { spaceId: 1, parentId: 2 }
const files = (...names: string[]) => names.map((name) => new File(['12345'], name))

/**
 * The chunk indexes in received are those the server claims to hold already.
 */
function queueWith(received: number[] = []) {
  const post = vi
    .spyOn(apiClient, 'post')
    .mockImplementation(async (_, body) => ({ id: (body as File)?.name, chunkBytes: 2, chunks: 3, received }))
  const put = vi.spyOn(apiClient, 'put').mockResolvedValue(null)
  const remove = vi.spyOn(apiClient, 'delete').mockResolvedValue(null)
  const queue = mountComposable(() => useUploadQueue(() => {})).result
  return { ...queue, post, put, remove, states: () => queue.tasks.value.map(({ state }) => state) }
}

it('sends one file after the other, without what the server holds or cannot take', async () => {
  const { add, put, states } = queueWith([1])
  // The name ".." and the oversized file are turned away before they become tasks, which is why
  // two states remain. Chunk 1 is skipped for both files.
  add([...files('a', '..'), { name: 'huge', size: 2 ** 30 } as File, ...files('b')], PLACE)
  await flushPromises()
  expect(put.mock.calls.map(([url]) => url.slice('/cloud/uploads/'.length))).toEqual([
    'a/chunks/0',
    'a/chunks/2',
    'b/chunks/0',
    'b/chunks/2',
  ])
  expect(states()).toEqual(['done', 'done'])
})

it('begins anew after a refusal, and goes on after trouble', async () => {
  const { add, retry, put, remove, post, states } = queueWith()
  const retried = async (failure: object) => {
    // An error with a code counts as a refusal, one without as trouble on the way.
    put.mockRejectedValueOnce(Object.assign(new Error('上传任务已结束'), failure))
    add(files('a'), PLACE)
    await flushPromises()
    expect(states().at(-1)).toBe('failed')
    // Forgets the posts of the first attempt, so that only those of the retry are compared.
    post.mockClear()
    retry()
    await flushPromises()
    return post.mock.calls.map(([url]) => url)
  }
  expect(await retried({ code: 500 })).toEqual(['/cloud/uploads', '/cloud/uploads/a/complete'])
  expect(await retried({})).toEqual(['/cloud/uploads/a/complete'])
  // The single delete belongs to the refused session; the other one was kept and completed.
  expect([remove.mock.calls.length, states()]).toEqual([1, ['done', 'done']])
})

it('ends a session that was still being made when the user cancelled, and goes on with the next', async () => {
  const { add, cancel, tasks, post, put, remove, states } = queueWith()
  const session = deferred<object>()
  post.mockReturnValueOnce(session.promise)
  add(files('a', 'b'), PLACE)
  // The task has no session yet, so cancel has none to end; process ends it when it arrives.
  cancel(tasks.value[0]!)
  session.resolve({ id: 'a', chunkBytes: 2, chunks: 3 })
  await flushPromises()
  expect(remove.mock.calls.map(([url]) => url)).toEqual(['/cloud/uploads/a'])
  // All three puts are for b, as a was cancelled before its first chunk.
  expect(put).toHaveBeenCalledTimes(3)
  expect(states()).toEqual(['cancelled', 'done'])
})

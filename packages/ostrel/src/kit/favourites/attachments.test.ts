/*
 * Tests the download of a favourite's attachment and the re-sending of a failed message that
 * refers to one. A fake client answers the requests by name, while media.resolve and the global
 * fetch are stubbed, so what varies between tests is the server's answers, the favourite and the
 * bytes. The stubbed fetch is removed after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { OstrelError } from '../../engine/errors'
import { fakeClient, message } from '../messages/testing'
import { favoriteAttachmentFile } from './attachmentFile'
import { resendFavoriteAttachment } from './attachments'

const CONTENT = { ossId: '77', url: 'https://files.test/old.png', mime: 'image/png', width: 4, height: 3 }
/**
 * The content names favourite 5 as its source, so the first attempt to refresh the access asks for
 * 'favorite_5'.
 */
const FAILED = message(1, {
  contentType: 'img',
  sdkStatus: 'failed',
  content: JSON.stringify({ ...CONTENT, forwardSourceConversationId: 'favorite_5' }),
})
const favorite = (id: string, content = {}) => ({ id, type: 1, content: { ...CONTENT, ...content } })

afterEach(() => vi.unstubAllGlobals())

/**
 * An empty string for the bytes produces an empty Blob, which the download has to refuse.
 */
function setUp(bytes = 'png') {
  const fake = fakeClient()
  const resolve = vi.fn(async () => ({ url: 'blob:1' }))
  Object.assign(fake.client, { media: { resolve } })
  fake.answers['attachments.refreshAccess'] = () => ({ url: 'https://files.test/fresh' })
  fake.answers['attachments.upload'] = () => ({ ossId: '1934567890123456789', url: 'https://files.test/new' })
  vi.stubGlobal('fetch', async () => ({ ok: true, blob: async () => new Blob([bytes]) }))
  return { ...fake, resolve }
}

it('falls back on the stored address where the server can’t refresh it, and cleans the name', async () => {
  const { client, answers, resolve } = setUp()
  answers['attachments.refreshAccess'] = () => Promise.reject(new OstrelError('http_404'))
  const file = await favoriteAttachmentFile(client, favorite('5', { name: '../'.padEnd(200, 'a') }))
  expect(resolve).toHaveBeenCalledWith(expect.objectContaining({ url: CONTENT.url }))
  // '../' becomes '.._', and the 200 characters are cut to 128. The type comes from the content,
  // as the stubbed Blob has none.
  expect([file.name, file.type]).toEqual(['.._'.padEnd(128, 'a'), 'image/png'])
})

it.each([
  [favorite('5', { url: 'https://me@files.test/a' }), 'png', '收藏的附件地址已失效'],
  [favorite('5', { url: 'javascript:alert(1)' }), 'png', '收藏的附件地址已失效'],
  [favorite('5'), '', '收藏的附件为空或超过 100 MiB'],
  [{ id: '5', type: 0, content: '文字' }, 'png', '该收藏不是附件'],
])('refuses %j', (refused, bytes, text) =>
  expect(favoriteAttachmentFile(setUp(bytes).client, refused)).rejects.toThrow(text),
)

it('re-sends through another favourite of the attachment when its own is deleted', async () => {
  const { client, answers, sent } = setUp()
  // Favourite 5 fails with a code that allows a search for another favourite of the same
  // attachment.
  answers['attachments.refreshAccess'] = ({ conversationId }) =>
    conversationId === 'favorite_6'
      ? { url: 'https://files.test/fresh' }
      : Promise.reject(new OstrelError('attachment_not_found'))
  // Favourite 4 holds a different ossId and must be passed over, so 6 is the match.
  answers['favorites.list'] = () => ({ rows: [favorite('4', { ossId: '1' }), favorite('6')] })
  await resendFavoriteAttachment(client, FAILED)
  const [resent] = sent('sendMessage')
  expect(resent).toMatchObject({ clientMsgId: 'm1', seq: null, sdkStatus: 'pending' })
  expect(JSON.parse(String(resent?.content))).toMatchObject({
    ossId: '1934567890123456789',
    width: 4,
    height: 3,
  })
  // The new content must not keep the reference to the favourite, or the message would depend on
  // it again.
  expect(resent?.content).not.toContain('favorite_')
})

it('uploads and sends nothing once another user has signed in', async () => {
  const { client, resolve, sent } = setUp()
  // The user changes while the media address is being resolved, which is between two session
  // requests, so only the explicit check after it can notice before the download.
  resolve.mockImplementation(async () => {
    Object.assign(client, { getSessionSnapshot: () => ({ userId: '2' }) })
    return { url: 'blob:1' }
  })
  await expect(resendFavoriteAttachment(client, FAILED)).rejects.toThrow('会话已切换')
  expect([...sent('attachments.upload'), ...sent('sendMessage')]).toEqual([])
})

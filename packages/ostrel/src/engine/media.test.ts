import { beforeEach, describe, expect, it, vi } from 'vitest'
import { BrowserMediaResolver, type ImMediaRequest, type NetworkFetch } from './media'

/** The browser's cache store, as far as the resolver uses it. */
class FakeCache {
  readonly entries = new Map<string, Response>()
  async match(url: string) {
    return this.entries.get(url)?.clone()
  }
  async put(url: string, response: Response) {
    this.entries.set(url, response)
  }
  async delete(url: string) {
    return this.entries.delete(url)
  }
  async keys() {
    return [...this.entries.keys()].map((url) => ({ url }))
  }
}

let cache: FakeCache
let alive: Map<string, Blob>
const network = vi.fn<NetworkFetch>()

beforeEach(() => {
  cache = new FakeCache()
  alive = new Map()
  vi.stubGlobal('caches', {
    open: async () => cache,
    delete: async () => cache.entries.clear(),
  })
  let count = 0
  vi.spyOn(URL, 'createObjectURL').mockImplementation((blob) => {
    alive.set(`blob:${++count}`, blob as Blob)
    return `blob:${count}`
  })
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((url) => void alive.delete(url))
  network
    .mockReset()
    .mockImplementation(async () => new Response('body', { headers: { 'content-type': 'image/png' } }))
})

const newResolver = (limit?: number) => new BrowserMediaResolver(limit, network)
const request = (change: Partial<ImMediaRequest> = {}): ImMediaRequest => ({
  scope: '7',
  objectId: 'a',
  variant: 'original',
  url: 'https://oss.example/a?sign=old',
  ...change,
})

it('downloads an object once for everybody who asks, and not again in the next session', async () => {
  const resolver = newResolver()
  const [first, second] = await Promise.all([
    resolver.resolve(request()),
    resolver.resolve(request({ scope: ' 7 ' })),
  ])
  expect(first).toEqual({ key: '7|a|original', url: 'blob:1' })
  expect(second).toEqual(first)
  await newResolver().resolve(request())
  expect(network).toHaveBeenCalledOnce()
  expect(alive.get('blob:2')).toMatchObject({ size: 4, type: 'image/png' })
})

describe('an expired address', () => {
  beforeEach(() => {
    network.mockImplementation(
      async (url) => new Response('body', { status: url.includes('old') ? 403 : 200 }),
    )
  })

  it('is refreshed once for all variants of the object', async () => {
    const resolver = newResolver()
    const refreshUrl = vi.fn(async () => ' https://oss.example/a?sign=new ')
    await Promise.all([
      resolver.resolve(request({ refreshUrl })),
      resolver.resolve(request({ refreshUrl, variant: 'large' })),
    ])
    await resolver.resolve(request({ refreshUrl, variant: 'snapshot' }))
    expect(refreshUrl).toHaveBeenCalledOnce()
    expect(new URL(network.mock.lastCall![0]).searchParams.get('x-oss-process')).toMatch(/^video\/snapshot,/)
    expect(network).toHaveBeenCalledTimes(5)
  })

  it('without a way to refresh it is a refusal, which is not remembered', async () => {
    const resolver = newResolver()
    await expect(resolver.resolve(request())).rejects.toMatchObject({
      code: 'attachment_access_denied',
      recoverable: false,
    })
    expect(await resolver.resolve(request({ url: 'https://oss.example/a?sign=new' }))).toBeTruthy()
  })
})

it.each([
  [async () => new Response(''), {}, 'attachment_too_large'],
  [async () => new Response('body'), { maxBytes: 3 }, 'attachment_too_large'],
  [
    async () => new Response('b', { headers: { 'content-length': '999' } }),
    { maxBytes: 3 },
    'attachment_too_large',
  ],
  [async () => new Response('', { status: 502 }), {}, 'attachment_load_failed'],
  [() => Promise.reject(new TypeError('offline')), {}, 'network_unavailable'],
  [undefined, { url: 'https://user:secret@oss.example/a' }, 'invalid_media_url'],
  [undefined, { url: 'javascript:alert(1)' }, 'invalid_media_url'],
  [undefined, { scope: ' ' }, 'invalid_media_scope'],
  [undefined, { objectId: '' }, 'invalid_media_object'],
  [undefined, { variant: '' }, 'invalid_media_variant'],
])('case %#: fails and keeps nothing', async (answer, change, code) => {
  if (answer) network.mockImplementation(answer)
  await expect(newResolver().resolve(request(change))).rejects.toThrow(code)
  expect([cache.entries.size, alive.size]).toEqual([0, 0])
})

it('forgets the object used least recently', async () => {
  const resolver = newResolver(2)
  const { url } = await resolver.resolve(request({ objectId: 'a' }))
  await resolver.resolve(request({ objectId: 'b' }))
  await resolver.resolve(request({ objectId: 'a' }))
  await resolver.resolve(request({ objectId: 'c' }))
  expect([...alive.keys()]).toEqual([url, 'blob:3'])
})

it('clears one user without touching another, also what is still loading', async () => {
  const resolver = newResolver()
  await resolver.resolve(request())
  await resolver.resolve(request({ scope: '70' }))
  let finish = () => {}
  network.mockImplementation(() => new Promise((resolve) => (finish = () => resolve(new Response('late')))))
  const late = resolver.resolve(request({ objectId: 'late' }))
  await vi.waitFor(() => expect(network).toHaveBeenCalledTimes(3))
  await resolver.clearScope('7')
  finish()
  await expect(late).rejects.toMatchObject({ code: 'request_cancelled', recoverable: true })
  expect([...alive.keys()]).toEqual(['blob:2'])
  expect(cache.entries.size).toBe(1)
  await resolver.clearAll()
  expect([cache.entries.size, alive.size]).toEqual([0, 0])
})

it('clears the objects of deleted messages, and the oldest ones when there is too much', async () => {
  const resolver = new BrowserMediaResolver(9, network, 10)
  for (const objectId of ['1', '2', 'chat/m2/2', '3']) await resolver.resolve(request({ objectId }))
  await resolver.clearObjects('7', new Set(['2', '7']))
  expect([...alive.keys()]).toEqual(['blob:1', 'blob:4'])
  for (const objectId of ['4', '5']) await resolver.resolve(request({ objectId }))
  await vi.waitFor(() => expect(cache.entries.size).toBe(2))
  expect([...cache.entries.keys()].map((url) => decodeURIComponent(url).at(-'|original'.length - 1))).toEqual(
    ['4', '5'],
  )
})

it('fetches an object again after it was declared invalid', async () => {
  const resolver = newResolver()
  await resolver.resolve(request())
  await resolver.invalidate(request())
  await resolver.resolve(request())
  expect(network).toHaveBeenCalledTimes(2)
})

it('works without a cache store', async () => {
  vi.stubGlobal('caches', undefined)
  const resolver = newResolver()
  expect(await resolver.resolve(request())).toMatchObject({ url: 'blob:1' })
  await resolver.clearAll()
  expect(alive.size).toBe(0)
})

it.each(['text/html; charset=utf-8', 'application/rss+xml', 'image/x+xml', 'multipart/x-mixed-replace'])(
  'never lets a document of type %s run as a page',
  async (type) => {
    network.mockResolvedValue(new Response('<script>', { headers: { 'content-type': type } }))
    const { url } = await newResolver().resolve(request())
    expect(alive.get(url)?.type).toBe('text/plain')
  },
)

it('gives an SVG picture an address without our origin', async () => {
  network.mockResolvedValue(new Response('<svg/>', { headers: { 'content-type': 'image/svg+xml' } }))
  const { url } = await newResolver().resolve(request())
  expect(url).toBe(`data:image/svg+xml;base64,${btoa('<svg/>')}`)
  expect(alive.size).toBe(0)
})

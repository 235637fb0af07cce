import { check, OstrelError, toOstrelError } from './errors'
import { FILE_BYTES } from './limits'
import { trim } from './values'

export interface ImMediaRequest {
  /** The owner of the object, for clearing. */
  scope: string
  objectId: string
  /** Which rendering: "original", "snapshot" for a video's still image, or another of the caller's choice. */
  variant: string
  /** The signed URL. */
  url: string
  /** Answers a fresh signed URL once the first has expired. */
  refreshUrl?: () => string | null | undefined | Promise<string | null | undefined>
  /** 100 MiB when absent. */
  maxBytes?: number
}

export interface ImMedia {
  key: string
  /** An object URL, which works until the object is forgotten; for an SVG picture a data URL. */
  url: string
}

export type NetworkFetch = (url: string, init: RequestInit) => Promise<Response>

const CACHE_NAME = 'ostrel-media-v1'
/** Entries of the cache store need a URL; this one can never be fetched. */
const CACHE_ORIGIN = 'https://media.ostrel.invalid/'
const SVG_TYPE = 'image/svg+xml'
/** One type, and none that ends in "+xml": browsers run those as documents. */
const HARMLESS_TYPE = /^(?:(?:image|video|audio)\/[\w.-]+|application\/(?:pdf|octet-stream))(?:;[^,]*)?$/
/** What stays on the device; beyond it, what was fetched first goes first. */
const STORE_LIMIT = 1024 ** 3
const SNAPSHOT_PROCESS = 'video/snapshot,t_1000,f_jpg,m_fast,ar_auto'

/**
 * Turns the expiring URLs of chat attachments into object URLs that a page can show. What was fetched once stays in
 * the browser's cache store; the objects used last stay in memory.
 */
export class BrowserMediaResolver {
  /** Cache key → object URL, the one used last at the end. */
  private readonly memory = new Map<string, string>()
  private readonly inFlight = new Map<string, Promise<ImMedia>>()
  /** Refresh key → the newest signed URL, shared by all variants of an object. */
  private readonly refreshed = new Map<string, string>()
  private readonly refreshInFlight = new Map<string, Promise<string | undefined>>()
  private cachePromise: Promise<Cache | undefined> | undefined
  /** Bytes since the store was last measured, which is done before it has grown by a tenth. */
  private added = Infinity

  constructor(
    private readonly memoryLimit = 256,
    private readonly networkFetch: NetworkFetch = (url, init) => fetch(url, init),
    private readonly storeLimit = STORE_LIMIT,
  ) {}

  async resolve(request: ImMediaRequest): Promise<ImMedia> {
    const key = cacheKey(request)
    const known = this.remembered(key) ?? this.inFlight.get(key)
    if (known) return known
    const loading: Promise<ImMedia> = this.load(key, request, () => this.inFlight.get(key) === loading)
    return share(this.inFlight, key, loading)
  }

  clearScope(scope: string): Promise<void> {
    const prefix = `${trim(scope)}|`
    return this.clearWhere((key) => key.startsWith(prefix))
  }

  /** In all variants, also where an id is only a part of the object's. */
  clearObjects(scope: string, ids: ReadonlySet<string>): Promise<void> {
    const prefix = `${trim(scope)}|`
    return this.clearWhere(
      (key) => key.startsWith(prefix) && key.split(/[|/]/).some((part, at) => at > 0 && ids.has(part)),
    )
  }

  private async clearWhere(belongs: (key: string) => boolean): Promise<void> {
    this.forgetWhere(belongs)
    await this.withCache(async (cache) => {
      for (const { url } of await cache.keys()) {
        if (belongs(decodeURIComponent(url.slice(CACHE_ORIGIN.length)))) await cache.delete(url)
      }
    })
  }

  async clearAll(): Promise<void> {
    this.forgetWhere(() => true)
    await this.withCache(() => caches.delete(CACHE_NAME))
    this.cachePromise = undefined
  }

  async invalidate(request: ImMediaRequest): Promise<void> {
    const key = cacheKey(request)
    this.refreshed.delete(refreshKey(request))
    this.inFlight.delete(key)
    this.forget(key)
    await this.withCache((cache) => cache.delete(cacheUrl(key)))
  }

  private async load(key: string, request: ImMediaRequest, isWanted: () => boolean): Promise<ImMedia> {
    const cached = await this.withCache(async (cache) => {
      const stored = await cache.match(cacheUrl(key))
      if (!stored) return undefined
      const body = await stored.blob()
      if (withinLimit(body.size, request)) return body
      await cache.delete(cacheUrl(key))
    })
    const body = cached ?? (await this.download(request))
    if (!cached && isWanted()) {
      const headers = { 'content-length': String(body.size) }
      await this.withCache((cache) => cache.put(cacheUrl(key), new Response(body, { headers })))
      this.added += body.size
      if (this.added > this.storeLimit / 10) void this.trimStore()
    }
    const dataUrl = body.type.startsWith(SVG_TYPE) ? await svgDataUrl(body) : undefined
    if (isWanted()) return this.materialize(key, body, dataUrl)
    // Cleared meanwhile, perhaps because the user has signed out: nothing of it may stay.
    await this.withCache((cache) => cache.delete(cacheUrl(key)))
    throw new OstrelError('request_cancelled', undefined, true)
  }

  private async trimStore(): Promise<void> {
    this.added = 0
    await this.withCache(async (cache) => {
      let total = 0
      for (const { url } of [...(await cache.keys())].reverse()) {
        const stored = await cache.match(url)
        total += Number(stored?.headers.get('content-length') ?? Infinity)
        if (total > this.storeLimit) await cache.delete(url)
      }
    })
  }

  private async download(request: ImMediaRequest): Promise<Blob> {
    const refreshedUrl = this.refreshed.get(refreshKey(request))
    let response = await this.fetch(
      variantUrl(refreshedUrl ?? request.url, request, refreshedUrl !== undefined),
    )
    if (isDenied(response) && request.refreshUrl) {
      const fresh = await this.refreshOnce(
        refreshKey(request),
        request.refreshUrl,
        refreshedUrl ?? request.url,
      )
      if (fresh) response = await this.fetch(variantUrl(fresh, request, true))
    }
    if (!response.ok) {
      const code = isDenied(response) ? 'attachment_access_denied' : 'attachment_load_failed'
      throw new OstrelError(code, undefined, response.status >= 500)
    }
    const announced = Number(response.headers.get('content-length'))
    check(!(announced > 0) || withinLimit(announced, request), 'attachment_too_large')
    const body = await response.blob().catch(networkFailure)
    check(withinLimit(body.size, request), 'attachment_too_large')
    return body
  }

  private fetch(url: string): Promise<Response> {
    return this.networkFetch(url, { credentials: 'omit', redirect: 'error' }).catch(networkFailure)
  }

  /** Variants of one expired object that load at the same time ask for one fresh URL. */
  private async refreshOnce(
    key: string,
    refresh: NonNullable<ImMediaRequest['refreshUrl']>,
    usedUrl: string,
  ): Promise<string | undefined> {
    const known = this.refreshed.get(key)
    if (known && known !== usedUrl) return known
    const running = this.refreshInFlight.get(key)
    if (running) return running
    const refreshing = Promise.resolve()
      .then(refresh)
      .then(
        (answer) => {
          const url = trim(answer ?? '') || undefined
          if (url) this.refreshed.set(key, url)
          return url
        },
        (failure) => {
          throw toOstrelError(failure)
        },
      )
    return share(this.refreshInFlight, key, refreshing)
  }

  private remembered(key: string): ImMedia | undefined {
    const url = this.memory.get(key)
    if (url === undefined) return undefined
    this.memory.delete(key)
    this.memory.set(key, url)
    return { key, url }
  }

  private materialize(key: string, body: Blob, dataUrl?: string): ImMedia {
    const known = this.remembered(key)
    if (known) return known
    const url = dataUrl ?? URL.createObjectURL(inert(body))
    this.memory.set(key, url)
    for (const oldest of this.memory.keys()) {
      if (this.memory.size <= this.memoryLimit) break
      this.forget(oldest)
    }
    return { key, url }
  }

  private forgetWhere(matches: (key: string) => boolean): void {
    for (const key of [...this.memory.keys()].filter(matches)) this.forget(key)
    for (const entries of [this.inFlight, this.refreshed, this.refreshInFlight]) {
      for (const key of [...entries.keys()].filter(matches)) entries.delete(key)
    }
  }

  private forget(key: string): void {
    const url = this.memory.get(key)
    if (url === undefined) return
    this.memory.delete(key)
    URL.revokeObjectURL(url)
  }

  /** The cache store only spares downloads: without it, or when it fails, everything still works. */
  private async withCache<T>(use: (cache: Cache) => T | Promise<T>): Promise<T | undefined> {
    try {
      const cache = await this.openCache()
      return cache && (await use(cache))
    } catch {
      return undefined
    }
  }

  private openCache(): Promise<Cache | undefined> {
    this.cachePromise ??= (async () => {
      try {
        return await globalThis.caches?.open(CACHE_NAME)
      } catch {
        return undefined
      }
    })()
    return this.cachePromise
  }
}

function cacheKey(request: ImMediaRequest): string {
  const variant = trim(request.variant ?? '')
  const key = refreshKey(request)
  check(variant, 'invalid_media_variant')
  return `${key}|${variant}`
}

function refreshKey(request: ImMediaRequest): string {
  const scope = trim(request.scope ?? '')
  const objectId = trim(request.objectId ?? '')
  check(scope, 'invalid_media_scope')
  check(objectId, 'invalid_media_object')
  return `${scope}|${objectId}`
}

function cacheUrl(key: string): string {
  return CACHE_ORIGIN + encodeURIComponent(key)
}

function variantUrl(address: string, { variant }: ImMediaRequest, refreshed: boolean): string {
  const url = URL.canParse(address) ? new URL(address) : null
  check(
    url && /^https?:$/.test(url.protocol) && url.host && !url.username && !url.password,
    'invalid_media_url',
  )
  if (!refreshed || trim(variant) !== 'snapshot') return address
  url.searchParams.set('x-oss-process', SNAPSHOT_PROCESS)
  return url.href
}

function withinLimit(size: number, { maxBytes = FILE_BYTES }: ImMediaRequest): boolean {
  return Number.isFinite(maxBytes) && maxBytes > 0 && size > 0 && size <= maxBytes
}

function isDenied(response: Response): boolean {
  return response.status === 401 || response.status === 403
}

/** An object URL has this page's origin: a document that somebody sent must not run as a page of ours. */
function inert(body: Blob): Blob {
  return HARMLESS_TYPE.test(body.type) ? body : body.slice(0, body.size, 'text/plain')
}

/** An SVG picture needs its type to show. As a data URL it has no origin, also when opened in a tab of its own. */
async function svgDataUrl(body: Blob): Promise<string> {
  const bytes = new Uint8Array(await body.arrayBuffer())
  let binary = ''
  for (let start = 0; start < bytes.length; start += 0x2000) {
    binary += String.fromCharCode(...bytes.subarray(start, start + 0x2000))
  }
  return `data:${SVG_TYPE};base64,${btoa(binary)}`
}

function networkFailure(failure: unknown): never {
  if (failure instanceof OstrelError) throw failure
  const aborted = failure instanceof Error && failure.name === 'AbortError'
  throw new OstrelError(aborted ? 'request_cancelled' : 'network_unavailable', undefined, true)
}

/** Keeps work under way where others find it, until it settles or something newer takes its place. */
async function share<T>(running: Map<string, Promise<T>>, key: string, work: Promise<T>): Promise<T> {
  running.set(key, work)
  try {
    return await work
  } finally {
    if (running.get(key) === work) running.delete(key)
  }
}

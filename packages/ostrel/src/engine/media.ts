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
  maxBytes?: number
}

export interface ImMedia {
  key: string
  url: string
}

export declare class BrowserMediaResolver {
  constructor(memoryLimit?: number, networkFetch?: typeof fetch)
  resolve(request: ImMediaRequest): Promise<ImMedia>
  clearScope(scope: string): Promise<void>
  clearAll(): Promise<void>
  invalidate(request: ImMediaRequest): Promise<void>
}

import type { ImAttachmentFile } from './config'
import { BrowserMediaResolver } from './media'

export interface ImHttpAnswer {
  status: number
  body: string
}

/** A request under way. */
export interface ImRequestHandle {
  promise: Promise<ImHttpAnswer>
  cancel(): void
}

export interface ImHttpRequest {
  method: string
  url: string
  headers: Record<string, string>
  body?: string | null
  timeoutMs: number
}

export interface ImUploadRequest {
  method: string
  url: string
  headers: Record<string, string>
  file: ImAttachmentFile
  timeoutMs: number
  progress(sent: number, total: number): void
}

export interface ImSocketHandlers {
  open(): void
  close(): void
  error(): void
  message(text: string): void
}

export interface ImSocket {
  send(text: string): void
  /** Detaches the handlers first: closing never reports back. */
  close(): void
}

/** All that the client needs of the platform it runs on. */
export interface ImPlatformAdapter {
  readonly environment: { runtime: string; framework: string; os: string }
  readonly media: BrowserMediaResolver
  now(): number
  randomId(): string
  request(request: ImHttpRequest): ImRequestHandle
  upload(request: ImUploadRequest): ImRequestHandle
  socket(url: string, protocols: string[], handlers: ImSocketHandlers): ImSocket
  observeLifecycle(onResume: () => void, onPause: () => void): () => void
}

export type ImNetworkKind = 'http' | 'upload' | 'media'
export interface ImNetworkAccess {
  headers?: Record<string, string>
  credentials?: RequestCredentials
}
export type ImNetworkContext = (
  url: string,
  kind: ImNetworkKind,
) => ImNetworkAccess | null | undefined | Promise<ImNetworkAccess | null | undefined>

export declare class BrowserAdapter implements ImPlatformAdapter {
  readonly environment: { runtime: string; framework: string; os: string }
  readonly media: BrowserMediaResolver
  constructor(networkContext?: ImNetworkContext)
  now(): number
  randomId(): string
  request(request: ImHttpRequest): ImRequestHandle
  upload(request: ImUploadRequest): ImRequestHandle
  socket(url: string, protocols: string[], handlers: ImSocketHandlers): ImSocket
  observeLifecycle(onResume: () => void, onPause: () => void): () => void
}

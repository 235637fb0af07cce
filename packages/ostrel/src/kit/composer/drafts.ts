import type { InjectionKey } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { normalizeMentions, type MentionRange } from './mentions'

export interface PersistedDraft {
  text: string
  mentions: MentionRange[]
  quoteId?: string
  selectionStart: number
  selectionEnd: number
}

export interface Draft extends PersistedDraft {
  /** Never persisted: after a reload only `quoteId` is known. */
  quote?: ImMessage | null
}

export interface DraftPersistence {
  load(conversationId: string): PersistedDraft | null | undefined
  save(conversationId: string, draft: PersistedDraft): void
  remove(conversationId: string): void
  clear(): void
}

type Owner = string | null | undefined

export const DRAFTS_KEY = 'im-chat-drafts' as unknown as InjectionKey<DraftStore>

/** What one user has written and not yet sent, by conversation. */
export class DraftStore {
  private readonly drafts = new Map<string, Draft>()
  private readonly versions = new Map<string, number>()
  private counter = 0
  private owner: Owner

  constructor(
    private readonly currentUser: () => Owner,
    private readonly persistence: () => DraftPersistence | null | undefined = () => undefined,
  ) {
    this.owner = currentUser()
  }

  get(conversationId: string): Draft | undefined {
    this.checkOwner()
    const draft =
      this.drafts.get(conversationId) ?? this.persisted((host) => accept(host.load(conversationId)))
    if (draft) this.drafts.set(conversationId, draft)
    return draft
  }

  set(conversationId: string, given: Draft): void {
    const previous = this.get(conversationId)
    const unresolvedQuoteId = previous?.quote ? undefined : previous?.quoteId
    const draft = {
      ...given,
      quoteId: given.quote?.clientMsgId ?? given.quoteId ?? unresolvedQuoteId,
      mentions: normalizeMentions(given.mentions, given.text),
    }
    if (fingerprint(previous) !== fingerprint(draft)) this.advance(conversationId)
    if (draft.text || draft.quoteId) this.keep(conversationId, draft)
    else this.forget(conversationId)
  }

  delete(conversationId: string): void {
    this.checkOwner()
    this.forget(conversationId)
    this.advance(conversationId)
  }

  version(conversationId: string): number {
    this.checkOwner()
    return this.versions.get(conversationId) ?? this.counter
  }

  /** For after a send: what was written meanwhile survives. */
  deleteIfVersion(conversationId: string, version: number, owner: Owner): boolean {
    if (this.version(conversationId) !== version || owner !== this.owner) return false
    this.delete(conversationId)
    return true
  }

  invalidateQuote(conversationId: string, messageIds?: readonly string[]): void {
    const draft = this.get(conversationId)
    if (!draft?.quoteId || (messageIds && !messageIds.includes(draft.quoteId))) return
    this.keep(conversationId, { ...draft, quote: undefined, quoteId: undefined })
    this.advance(conversationId)
  }

  clear(withPersistence = true): void {
    this.drafts.clear()
    this.versions.clear()
    this.counter++
    this.owner = this.currentUser()
    if (withPersistence) this.persisted((host) => host.clear())
  }

  private checkOwner(): void {
    if (this.currentUser() !== this.owner) this.clear()
  }

  private advance(conversationId: string): void {
    this.versions.set(conversationId, ++this.counter)
  }

  private keep(conversationId: string, draft: Draft): void {
    const { text, mentions, quoteId, selectionStart, selectionEnd } = draft
    this.drafts.set(conversationId, draft)
    this.persisted((host) =>
      host.save(conversationId, { text, mentions, quoteId, selectionStart, selectionEnd }),
    )
  }

  private forget(conversationId: string): void {
    this.drafts.delete(conversationId)
    this.persisted((host) => host.remove(conversationId))
  }

  /** A full or forbidden storage must not keep anybody from writing. */
  private persisted<T>(use: (host: DraftPersistence) => T): T | undefined {
    try {
      const host = this.persistence()
      return host ? use(host) : undefined
    } catch {
      return undefined
    }
  }
}

function fingerprint(draft: Draft | undefined): string {
  return JSON.stringify([draft?.text ?? '', draft?.mentions ?? [], draft?.quote ?? null])
}

function accept(stored: Partial<PersistedDraft> | null | undefined): Draft | undefined {
  if (typeof stored?.text !== 'string') return undefined
  const { text, quoteId } = stored
  const position = (value: unknown) => Math.max(0, Math.min(text.length, Number(value) || 0))
  const mentions = (Array.isArray(stored.mentions) ? stored.mentions : []).filter(
    (mention) => typeof mention?.id === 'string' && typeof mention.name === 'string',
  )
  return {
    text,
    mentions: normalizeMentions(mentions, text),
    quoteId: typeof quoteId === 'string' && quoteId ? quoteId : undefined,
    selectionStart: position(stored.selectionStart),
    selectionEnd: position(stored.selectionEnd),
  }
}

/*
 * Holds each unsent draft in a reactive map, with the host's persistence behind it if there is
 * one. Every read and write first makes sure that the user is still the same and otherwise drops
 * all drafts. A draft missing from the map is loaded from the host and checked before use. Writes
 * reach the map first, and a failing host is ignored, so the map stays the copy that counts.
 */
import { shallowReactive, toRaw } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import type { DraftPersistence, PersistedDraft } from '../services/config'
import { mentionsAfterEdit, normalizeMentions } from './mentions'

export interface Draft extends PersistedDraft {
  /** Never persisted: after a reload only `quoteId` is known. */
  quote?: ImMessage | null
}

/**
 * The texts that one user has not yet sent, by conversation. All composers write into the same store and show what it holds.
 */
export class DraftStore {
  /**
   * Only the map itself is watched, not the drafts in it, so a draft has to be replaced as a whole
   * for a change to be noticed.
   */
  private readonly drafts = shallowReactive(new Map<string, Draft>())
  private owner: string

  constructor(
    private readonly currentUser: () => string,
    private readonly persistence: () => DraftPersistence | null | undefined = () => undefined,
  ) {
    this.owner = currentUser()
  }

  get(conversationId: string): Draft | undefined {
    this.checkOwner()
    const known = this.drafts.get(conversationId)
    if (known) return known
    const stored = this.persisted((host) => accept(host.load(conversationId)))
    // Whoever is only reading must not set off those who watch.
    if (stored) toRaw(this.drafts).set(conversationId, stored)
    return stored
  }

  set(conversationId: string, given: Draft): void {
    const previous = this.get(conversationId)
    // A quote known only by its id survives a `set` that names none, because the writer could not
    // have shown it yet. Once its message is loaded, leaving the quote out removes it.
    const unresolvedQuoteId = previous?.quote ? undefined : previous?.quoteId
    const draft = {
      ...given,
      quoteId: given.quote?.clientMsgId ?? given.quoteId ?? unresolvedQuoteId,
      mentions: normalizeMentions(given.mentions, given.text),
    }
    if (draft.text || draft.quoteId) this.keep(conversationId, draft)
    else this.delete(conversationId)
  }

  delete(conversationId: string): void {
    this.checkOwner()
    this.drafts.delete(conversationId)
    this.persisted((host) => host.remove(conversationId))
  }

  /** For a message that could not be sent: it stands again before what has been written since. */
  giveBack(conversationId: string, draft: Draft): void {
    const later = this.get(conversationId)
    // Without later text there is at most a quote, and the fields of the returned draft win over
    // it.
    if (!later?.text) return this.set(conversationId, { ...later, ...draft })
    // Giving back `一` before a later `二` puts two characters in front, so a caret at 1 moves to 3
    // and the later mentions move along.
    const text = `${draft.text}\n`
    this.set(conversationId, {
      ...later,
      text: text + later.text,
      mentions: [
        ...draft.mentions,
        ...mentionsAfterEdit(later.mentions, later.text, text + later.text, text.length),
      ],
      quote: draft.quote ?? later.quote,
      selectionStart: text.length + later.selectionStart,
      selectionEnd: text.length + later.selectionEnd,
    })
  }

  invalidateQuote(conversationId: string, messageIds?: readonly string[]): void {
    const draft = this.get(conversationId)
    if (!draft?.quoteId || (messageIds && !messageIds.includes(draft.quoteId))) return
    // This goes through `keep` because `set` would take an unresolved id from the previous draft
    // and bring the quote back.
    this.keep(conversationId, { ...draft, quote: undefined, quoteId: undefined })
  }

  clear(): void {
    this.drafts.clear()
    // The new owner is noted here, or `checkOwner` would clear again at every call.
    this.owner = this.currentUser()
    this.persisted((host) => host.clear())
  }

  private checkOwner(): void {
    if (this.currentUser() !== this.owner) this.clear()
  }

  private keep(conversationId: string, draft: Draft): void {
    const { text, mentions, quoteId, selectionStart, selectionEnd } = draft
    this.drafts.set(conversationId, draft)
    this.persisted((host) =>
      host.save(conversationId, { text, mentions, quoteId, selectionStart, selectionEnd }),
    )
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

function accept(stored: Partial<PersistedDraft> | null | undefined): Draft | undefined {
  if (typeof stored?.text !== 'string') return undefined
  const { text, quoteId } = stored
  // Anything that is not a number becomes 0, and the rest is held within the text: for two
  // characters, 99 gives 2 and -1 gives 0.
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

import { effectScope, shallowReactive, toRaw, watch } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { oncePerClient } from '../../policy'
import type { MediaMetadata } from '../services/attachments'
import type { DraftPersistence, KitClient, PersistedDraft } from '../services/config'
import type { Kit } from '../services/context'
import { pageHold } from '../services/pageHold'
import { mentionsAfterEdit, normalizeMentions } from './mentions'

export interface Draft extends PersistedDraft {
  /** Never persisted: after a reload only `quoteId` is known. */
  quote?: ImMessage | null
}

export interface PastedAttachment {
  id: number
  file: File
  preview?: string
  metadata?: MediaMetadata
}

/** By conversation. They wait beside the text, but can't outlast the page, which is therefore held. */
type WaitingFiles = Map<string, readonly PastedAttachment[]>

/**
 * What one user has written and not yet sent, by conversation. It is the only place where that is kept: all composers of a
 * client write into the same store and show what it holds.
 */
export class DraftStore {
  private readonly drafts = shallowReactive(new Map<string, Draft>())
  private owner: string

  constructor(
    private readonly currentUser: () => string,
    private readonly persistence: () => DraftPersistence | null | undefined = () => undefined,
    private readonly files: WaitingFiles = shallowReactive(new Map()),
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

  filesOf(conversationId: string): readonly PastedAttachment[] {
    this.checkOwner()
    return this.files.get(conversationId) ?? []
  }

  addFile(conversationId: string, entry: PastedAttachment): void {
    this.files.set(conversationId, [...this.filesOf(conversationId), entry])
  }

  removeFile(conversationId: string, entry: PastedAttachment): void {
    if (entry.preview) URL.revokeObjectURL(entry.preview)
    const others = this.filesOf(conversationId).filter((other) => other !== entry)
    if (others.length) this.files.set(conversationId, others)
    else this.files.delete(conversationId)
  }

  /** For a message that could not be sent: it stands again before what has been written since. */
  giveBack(conversationId: string, draft: Draft): void {
    const later = this.get(conversationId)
    if (!later?.text) return this.set(conversationId, { ...later, ...draft })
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
    this.keep(conversationId, { ...draft, quote: undefined, quoteId: undefined })
  }

  /** Files stay for the user's next session: no host could keep them meanwhile. */
  clear(): void {
    this.drafts.clear()
    this.owner = this.currentUser()
    this.persisted((host) => host.clear())
  }

  private checkOwner(): void {
    if (this.currentUser() === this.owner) return
    for (const { preview } of [...this.files.values()].flat()) if (preview) URL.revokeObjectURL(preview)
    this.files.clear()
    this.clear()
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

const filesOf = oncePerClient((_client: KitClient): WaitingFiles => {
  const files: WaitingFiles = shallowReactive(new Map())
  // They outlive the composer that asks first.
  effectScope(true).run(() => watch(() => files.size > 0, pageHold(), { flush: 'sync' }))
  return files
})

/** What was pasted in the user's former client waits in the next one. */
export function takeOverPastedFiles(client: KitClient, former: KitClient): void {
  const left = filesOf(toRaw(former))
  for (const [conversationId, entries] of toRaw(left)) filesOf(toRaw(client)).set(conversationId, entries)
  left.clear()
}

const storeOf = oncePerClient((client: KitClient, persistence?: DraftPersistence | null) => {
  let userId = ''
  // What comes back after the session's end is still its user's.
  const lastUser = () => (userId = client.getSessionSnapshot()?.userId ?? userId)
  return new DraftStore(lastUser, () => persistence, filesOf(client))
})

/** A chat page that waits in the background must not go on with what was sent or rewritten in another window. */
export function draftsOf({ client, config }: Kit): DraftStore {
  return storeOf(toRaw(client.value), config.value.draftPersistence)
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

/*
 * Builds conversations, messages and a fake client for tests of the message list. The defaults fit
 * together: message() writes into si_1_2, the conversation that chatWith('2') makes. The client
 * filters the stored array at each request, so rows added to it later appear in later answers.
 */
import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import type { PlainObject } from '../../engine/values'
import { fakeKitClient } from '../services/testing'

export const ME = '1'

export function chatWith(peer: string, fields: Partial<ImConversation> = {}) {
  return {
    conversationId: `si_1_${peer}`,
    targetId: peer,
    name: `同事${peer}`,
    maxSeq: '0',
    ...fields,
  } as ImConversation
}

export function message(seq: number, fields: Partial<ImMessage> = {}) {
  return {
    conversationId: 'si_1_2',
    clientMsgId: `m${seq}`,
    seq: String(seq),
    sendTime: String(1_700_000_000_000 + seq),
    senderId: '2',
    contentType: 'txt',
    content: JSON.stringify({ text: `第${seq}条` }),
    sdkStatus: 'sent',
    ...fields,
  } as ImMessage
}

/**
 * Both ends are included: messages(3, 5) gives the sequences 3, 4 and 5.
 */
export function messages(first: number, last: number) {
  return Array.from({ length: last - first + 1 }, (_, index) => message(first + index))
}

/** A client over a list of stored messages, whose answers a test can replace or hold back. */
export function fakeClient(stored: ImMessage[] = []) {
  const below = ({ conversationId }: PlainObject, before: unknown) =>
    stored
      .filter((row) => row.conversationId === conversationId && Number(row.seq) < Number(before ?? Infinity))
      .sort((a, b) => Number(a.seq) - Number(b.seq))
  const answers: Record<string, (args: PlainObject) => unknown> = {
    'messages.load'(args) {
      // The slice takes the end of the ascending rows. With 1 to 50 stored, anchor 41 and limit
      // 30, the page is 11 to 40.
      const page = below(args, (args.cursor as PlainObject | undefined)?.anchorSequence).slice(
        -Number(args.limit),
      )
      // An empty page compares NaN with 1, which is false, so no cursor is read from a missing
      // row.
      const hasMore = Number(page[0]?.seq) > 1
      return {
        messages: page,
        hasMore,
        complete: true,
        nextCursor: hasMore ? { anchorSequence: page[0].seq } : null,
      }
    },
    'messages.loadAround': ({ sequence }) => ({
      messages: stored.filter(({ seq }) => Math.abs(Number(seq) - Number(sequence)) <= 20),
    }),
    'messages.cachedPage': (args) => below(args, args.beforeSequence).slice(-Number(args.limit)),
    'messages.getMany': ({ clientMessageIds }) =>
      stored.filter(({ clientMsgId }) => (clientMessageIds as string[]).includes(clientMsgId)),
  }

  return {
    ...fakeKitClient(answers),
    stored,
    answers,
    /** The next such request is answered as of now, but only when the returned function is called. */
    hold(name: string) {
      const answer = answers[name]
      let release = () => {}
      answers[name] = (args) => {
        // The usual answer is put back first, so just one request is held.
        answers[name] = answer
        const result = answer?.(args)
        return new Promise((resolve) => (release = () => resolve(result)))
      }
      // The wrapper looks up release when called, because the real one exists only after the
      // request has come.
      return () => release()
    },
  }
}

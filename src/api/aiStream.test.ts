/*
 * Feeds `postAiStream` made-up responses through a stubbed `fetch`, to check how streams are cut
 * into events and how JSON answers become errors.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { postAiStream } from './aiStream'

afterEach(() => vi.unstubAllGlobals())

async function eventsOf(answer: Response) {
  vi.stubGlobal('fetch', async () => answer)
  const events: unknown[] = []
  await postAiStream('/x', {}, { onEvent: (...event) => events.push(event) }, new AbortController().signal)
  return events
}

function streamOf(...pieces: Uint8Array[]) {
  const body = new ReadableStream({
    start(controller) {
      for (const piece of pieces) controller.enqueue(piece)
      controller.close()
    },
  })
  return new Response(body, { headers: { 'content-type': 'text/event-stream;charset=utf-8' } })
}

it('reads the same events wherever the stream is cut', async () => {
  // Mixes line ends, a comment, data over two lines, an event without data, which is left out, and
  // a last event without a blank line after it. The emoji takes four bytes, so some cuts fall
  // inside a character.
  const bytes = new TextEncoder().encode(
    ': ping\r\n\r\nevent: delta\r\ndata: {"text":\r\ndata:"库存😀"}\r\n\r\nevent: status\n\ndata:  plain\n\nevent:done\ndata: {}',
  )
  for (let cut = 0; cut <= bytes.length; cut++) {
    expect(await eventsOf(streamOf(bytes.slice(0, cut), bytes.slice(cut)))).toEqual([
      ['delta', { text: '库存😀' }],
      ['message', ' plain'],
      ['done', {}],
    ])
  }
})

it.each([
  [200, { code: 200 }, '服务异常（200）'],
  [200, { code: 400, msg: '额度已用完' }, '额度已用完'],
  [403, { msg: 'internal' }, '没有权限，请联系管理员'],
  [401, {}, 'The session has ended'],
])('takes the JSON answer %i %j for a failure', async (status, body, message) => {
  // A 200 fails too when it isn't an event stream, and a 403 hides the server's own message.
  await expect(eventsOf(new Response(JSON.stringify(body), { status }))).rejects.toMatchObject({
    message,
    handled: true,
  })
})

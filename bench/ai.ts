/*
 * Measures how long the chat page blocks while an answer streams into a long conversation. The
 * case stores 100 turns in the demo server and opens them, and only then replaces the page's fetch
 * with one that makes the answer itself, so the earlier requests still reach the server. Pressing
 * Enter starts the stream, and the small element in the last turn marks its end.
 */
import { actor } from '../demo-server/access.ts'
import { now } from '../demo-server/clock.ts'
import { chatMessages, conversations } from '../demo-server/modules/ai/chat.ts'
import type { Case } from '../scripts/bench/visit.ts'

const PARAGRAPH =
  '## 库存\n\n本周 **MCU-001** 的现存数量低于安全库存，建议尽快补货，并核对在途订单的交期。\n\n- 现存 1,200\n- 安全库存 2,000\n\n'

export default [
  {
    name: 'an answer of 20,000 characters in 5,000 pieces below 100 turns',
    async run(visit) {
      const { page, server } = visit
      const userId = actor(server.db, 'admin').user.id
      const conversationId = server
        .db(conversations)
        .insert({ title: '长对话', userId, updateTime: now() }).id
      for (let turn = 0; turn < 100; turn++) {
        server
          .db(chatMessages)
          .insert({ conversationId, role: turn % 2 ? 'ASSISTANT' : 'USER', content: PARAGRAPH })
      }
      await visit.open('/ai/chat', 'textarea')
      await page.getByText('长对话').click()
      await page.getByRole('textbox').fill('库存')
      // The sound device starts 1.5 s after the first click.
      await page.waitForTimeout(2000)

      // Each pull sends four characters, and one in five waits 4 ms first, whenever the position
      // is a multiple of 20. At 20,000 no text is left, so the stream sends the usage and closes.
      const script = `
        const text = ${JSON.stringify(PARAGRAPH)}.repeat(400).slice(0, 20000)
        const send = (stream, name, data) => stream.enqueue(new TextEncoder().encode('event: ' + name + '\\ndata: ' + JSON.stringify(data) + '\\n\\n'))
        window.longest = 0
        new PerformanceObserver((list) => list.getEntries().forEach(({ duration }) => (longest = Math.max(longest, duration)))).observe({ type: 'longtask' })
        let at = 0
        window.fetch = async () => new Response(new ReadableStream({
          async pull(stream) {
            if (at % 20 === 0) await new Promise((next) => setTimeout(next, 4))
            if (at < text.length) return send(stream, 'delta', { text: text.slice(at, (at += 4)) })
            send(stream, 'done', { usage: { promptTokens: 4321 } })
            stream.close()
          },
        }), { headers: { 'content-type': 'text/event-stream' } })`
      // The braces keep the script's constants out of the page's global scope, and the 0 makes the
      // result a plain number instead of the function assigned last.
      await page.evaluate(`{${script}}; 0`)
      await page.keyboard.press('Enter')
      await page.locator('.chat-turn:last-child small').waitFor()
      // Browsers report only tasks of 50 ms or more, so a run without one records 0.
      visit.record('longest task', await page.evaluate<number>('longest'), 'ms', 50)
    },
  },
] satisfies Case[]

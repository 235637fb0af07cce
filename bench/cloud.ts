/*
 * Watches what the cloud drive holds in memory and leaves running. The first case uploads a large
 * temporary file and samples the memory until the dialog reports the end. The second opens and
 * closes previews of an image and a document in turn, then counts the object URLs still held and
 * the requests still sent to the office service.
 */
import { mkdtemp, open, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import QRCode from 'qrcode'
import { actor } from '../demo-server/access.ts'
import { addEntry, homeOf } from '../demo-server/modules/cloud/store.ts'
import type { Case } from '../scripts/bench/visit.ts'

const MIB = 2 ** 20

export default [
  {
    name: 'an upload of 500 MiB',
    runs: 1,
    async run(visit) {
      const { page } = visit
      const folder = await mkdtemp(join(tmpdir(), 'upload-'))
      try {
        const path = join(folder, 'large.bin')
        const file = await open(path, 'w')
        // Truncating to a greater length extends the file with zeros without writing them one by
        // one. The handle is closed even if this fails.
        await file.truncate(500 * MIB).finally(() => file.close())
        await visit.open('/cloud/index')
        await page.getByRole('button', { name: '个人文件' }).click()
        // The wait begins before the click, since the event could otherwise pass unnoticed.
        const chooser = page.waitForEvent('filechooser')
        await page.getByRole('button', { name: '上传文件' }).click()

        const cdp = await page.context().newCDPSession(page)
        const memory = async () => {
          // Array buffers lie outside the JavaScript heap, so the heap alone would not show a file
          // read into memory.
          const { usedSize, backingStorageSize } = await cdp.send('Runtime.getHeapUsage')
          return (usedSize + (backingStorageSize ?? 0)) / MIB
        }
        const before = await memory()
        let peak = before
        await (await chooser).setFiles(path)
        const status = page.getByRole('dialog').getByRole('status')
        // The highest sample counts, not the last, because memory may be freed again before the
        // upload ends.
        while (/上传中|等待上传/.test(await status.innerText())) {
          peak = Math.max(peak, await memory())
          await page.waitForTimeout(100)
        }
        // An upload that stops with another status fails the case and gives that status as the
        // reason.
        if ((await status.innerText()) !== '已完成') throw new Error(await status.innerText())
        visit.record('growth of heap and buffers', peak - before, 'MB', 50)
      } finally {
        await rm(folder, { recursive: true })
      }
    },
  },
  {
    name: '50 previews',
    runs: 1,
    async run(visit) {
      const { page, server } = visit
      const admin = actor(server.db, 'admin')
      addEntry(admin, homeOf(server.db, admin.user), '标签.png', await QRCode.toBuffer('label'))
      await page.addInitScript(() => {
        const { createObjectURL, revokeObjectURL } = URL
        const held = new Set<string>()
        Object.assign(window, { held })
        // A set keeps the order of insertion, so its last member is the URL just created, which
        // the caller gets back.
        URL.createObjectURL = (blob) => [...held.add(createObjectURL(blob))].at(-1)!
        URL.revokeObjectURL = (url) => {
          held.delete(url)
          revokeObjectURL(url)
        }
      })
      await visit.open('/cloud/index')
      for (let round = 0; round < 50; round++) {
        // Even rounds show the image, which needs an object URL, and odd ones the document. The
        // last round is 49, so a document is closed last.
        const [name, shown] = round % 2 ? ['员工手册.docx', 'textarea'] : ['标签.png', 'img[src^="blob:"]']
        await page.getByRole('button', { name }).click()
        await page.getByRole('dialog').locator(shown).waitFor()
        await page.locator('.ant-modal-close').click()
        await page.getByRole('dialog').waitFor({ state: 'hidden' })
      }
      let polls = 0
      // Counting starts only when the last dialog is closed, so each request seen in the next 7 s
      // is one that should have ended with it.
      page.on('request', (request) => (polls += Number(request.url().includes('/cloud/office/'))))
      await page.waitForTimeout(7000)
      visit.record('polls left', polls, '', 0)
      visit.record('object URLs left', await page.evaluate<number>('held.size'), '', 0)
    },
  },
] satisfies Case[]

// What people have attached to the seeded messages.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import QRCode from 'qrcode'

const GOODS = [
  ['物料', '规格', '数量'],
  ['智能温控器', 'WK-300 白色', '120 台'],
  ['安装底盒', '86 型', '120 个'],
]

/**
 * Draws each dark module as its own closed square in a single path string. Module data runs row by
 * row, so the remainder of the index is the column and the quotient is the row. With 25 modules at
 * size 150 the step is 6, and index 27 (row 1, column 2) becomes "M12 6h6v6h-6z".
 */
function qrPath(text: string, size: number): string {
  const { modules } = QRCode.create(text)
  const step = size / modules.size
  const dark = Array.from(modules.data, (value, index) => (value ? index : -1)).filter((index) => index >= 0)
  return dark
    .map(
      (index) =>
        `M${(index % modules.size) * step} ${Math.floor(index / modules.size) * step}h${step}v${step}h-${step}z`,
    )
    .join('')
}

/** A photo of a printout whose code runs over the edge of its field, so that no scanner reads it. */
export function deliveryNotePicture(): string {
  // Baselines fall at 322, 372 and 422, inside the rules drawn at 290, 340, 390 and 440. A fourth
  // row would land below the table.
  const rows = GOODS.map((cells, row) =>
    cells
      .map((cell, column) => `<text x="${[120, 400, 700][column]}" y="${322 + row * 50}">${cell}</text>`)
      .join(''),
  )
  // The code is 150 units square but its clip field is only 92 high, so the lowest 58 units are
  // lost, one corner mark among them.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="640" viewBox="0 0 960 640" font-family="sans-serif">
<rect width="960" height="640" fill="#dfe4ea"/>
<g transform="rotate(-1.2 480 320)">
<rect x="70" y="40" width="820" height="560" fill="#fff" stroke="#c9d1db"/>
<text x="480" y="100" font-size="34" text-anchor="middle">销售发货单</text>
<g font-size="20" fill="#3b4654"><text x="110" y="160">客户：广州南粤楼宇科技有限公司</text>
<text x="110" y="195">仓库：成品仓</text><text x="110" y="230">经办：赵国强</text></g>
<clipPath id="field"><path d="M0 0h150v92h-150z"/></clipPath>
<g transform="translate(690 140)" clip-path="url(#field)"><path d="${qrPath('https://example.com/delivery', 150)}"/></g>
<path d="M110 290h740M110 340h740M110 390h740M110 440h740M110 290v150M390 290v150M690 290v150M850 290v150" stroke="#8d99a6"/>
<g font-size="20">${rows.join('')}</g>
<text x="110" y="540" font-size="20" fill="#3b4654">收货人签字：</text>
</g></svg>`
}

/**
 * Cells are joined by bare commas without quoting, so none may hold a comma, a quote or a line
 * break.
 */
const STOCK = [
  ['库位', '物料', '单位', '数量'],
  ['A-01-03', '智能温控器 主板', '片', '420'],
  ['A-02-01', '显示屏 3.5 寸', '片', '200'],
  ['B-01-05', '塑胶外壳 白色', '个', '1080'],
  ['B-03-02', '电源模块 12V', '个', '560'],
]

/** The mark at the beginning tells spreadsheet programs that this is Unicode. */
export const stockList = `\uFEFF${STOCK.map((row) => row.join(',')).join('\r\n')}\r\n`

/** A terminal's alarm as a WAV file: one channel, 8 bits. */
export function testBeeps(seconds: number): Buffer {
  const rate = 8000
  // 8-bit WAV samples are unsigned with silence at 128. The tone sounds for the first 0.3 s of
  // each second and swings 24 to either side.
  const samples = Uint8Array.from({ length: seconds * rate }, (_, index) => {
    const time = index / rate
    return 128 + (time % 1 < 0.3 ? 24 * Math.sin(2 * Math.PI * 880 * time) : 0)
  })
  const header = Buffer.alloc(44)
  header.write('RIFF')
  // This size leaves out the first 8 bytes of the file: two seconds give 16000 samples and 16036
  // here.
  header.writeUInt32LE(36 + samples.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(rate, 24)
  // Bytes per second equal the sample rate only because a sample is one byte on one channel.
  header.writeUInt32LE(rate, 28)
  header.writeUInt16LE(1, 32)
  header.writeUInt16LE(8, 34)
  header.write('data', 36)
  header.writeUInt32LE(samples.length, 40)
  return Buffer.concat([header, samples])
}

export const lineVideo = readFileSync(join(import.meta.dirname, 'lineVideo.webm'))

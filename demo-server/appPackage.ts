import { createHash } from 'node:crypto'
import { crc32 } from 'node:zlib'
import type { FastifyInstance } from 'fastify'

const VERSION = '2.5.57'
const FILE = `tavora-${VERSION}.apk`
const NOTE =
  '这是演示服务器提供的占位安装包，用来演示下载页。正式安装包由发布流程放在 /downloads/ 下。\n' +
  'A placeholder from the demo server. Published packages take its place.\n'

/** An archive with one uncompressed file: what a browser downloads as a package. */
function archive(name: string, content: Buffer): Buffer {
  const entry = Buffer.alloc(26)
  entry.writeUInt16LE(20, 0)
  entry.writeUInt16LE(0x0800, 2)
  entry.writeUInt16LE(0x5a21, 8)
  entry.writeUInt32LE(crc32(content), 10)
  entry.writeUInt32LE(content.length, 14)
  entry.writeUInt32LE(content.length, 18)
  entry.writeUInt16LE(name.length, 22)
  const local = Buffer.concat([Buffer.from('PK\x03\x04'), entry, Buffer.from(name), content])
  const listed = Buffer.concat([
    Buffer.from('PK\x01\x02\x14\x00'),
    entry,
    Buffer.alloc(14),
    Buffer.from(name),
  ])
  const end = Buffer.alloc(18)
  end.writeUInt16LE(1, 4)
  end.writeUInt16LE(1, 6)
  end.writeUInt32LE(listed.length, 8)
  end.writeUInt32LE(local.length, 12)
  return Buffer.concat([local, listed, Buffer.from('PK\x05\x06'), end])
}

/** What publishing an Android release puts beside the download page. */
export async function appPackage(app: FastifyInstance): Promise<void> {
  const file = archive('README.txt', Buffer.from(NOTE))
  const release = {
    versionName: VERSION,
    publishedDate: '2026-11-12',
    bytes: file.length,
    downloadUrl: `/downloads/${FILE}`,
    sha256: createHash('sha256').update(file).digest('hex'),
  }
  app.get('/release.json', () => release)
  for (const name of [FILE, 'tavora-release.apk']) {
    app.get(`/${name}`, (_request, reply) => reply.type('application/vnd.android.package-archive').send(file))
  }
}

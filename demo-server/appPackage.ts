import { createHash } from 'node:crypto'
import { crc32 } from 'node:zlib'
import type { FastifyInstance } from 'fastify'
import type { ApkInspection, AppRelease } from '../src/api/system/appRelease.ts'
import { Refusal } from './answers.ts'
import { moment } from './clock.ts'
import { defineState, defineTable, type Database } from './state.ts'

export const APK_TYPE = 'application/vnd.android.package-archive'

const NOTE =
  '这是演示服务器提供的占位安装包，用来演示下载页。正式安装包由发布流程放在 /downloads/ 下。\n' +
  'A placeholder from the demo server. Published packages take its place.\n'

/** Where a package is signed, between its files and their list; here it only gives the archive an app's size. */
const SIGNATURES = Buffer.alloc(9_000_000)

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
  end.writeUInt32LE(local.length + SIGNATURES.length, 12)
  return Buffer.concat([local, SIGNATURES, listed, Buffer.from('PK\x05\x06'), end])
}

const placeholder = archive('README.txt', Buffer.from(NOTE))
const sha256 = (data: Buffer | string) => createHash('sha256').update(data).digest('hex')

/** This server reads neither manifest nor signature: it takes any archive, and its version from the file's name. */
export function inspectPackage(name: string, data: Buffer): ApkInspection {
  if (data.toString('latin1', 0, 4) !== 'PK\x03\x04') {
    throw new Refusal('文件不是有效的安装包', 'The file is not a package')
  }
  const [versionName, major, minor, patch] = /(\d{1,2})\.(\d{1,2})\.(\d{1,3})/.exec(name) ?? []
  if (!versionName) {
    throw new Refusal(
      '演示服务器从文件名读取版本号，请命名为 tavora-2.6.0.apk 的形式',
      'The demo server reads the version from the name of the file, such as tavora-2.6.0.apk',
    )
  }
  return {
    versionName,
    versionCode: Number(major) * 100_000 + Number(minor) * 1000 + Number(patch),
    minSdkVersion: 24,
    packageName: 'com.tavora.app',
    bytes: data.length,
    sha256: sha256(data),
    certificateSha256: sha256('demo certificate'),
  }
}

export const releases = defineTable<AppRelease>(() =>
  (
    [
      ['2.5.55', 'PUBLISHED', -120, '支持扫码收货和移库。'],
      ['2.5.56', 'WITHDRAWN', -60, '优化定位打卡。'],
      ['2.5.57', 'PUBLISHED', -44, '支持在 App 内检查并安装更新；修复部分机型定位偏慢的问题。'],
    ] as const
  ).map(([version, status, days, notes]) => ({
    ...inspectPackage(version, placeholder),
    status,
    notes,
    forceUpdate: false,
    publishedAt: moment(days),
    metadataVerified: true,
  })),
)

/** The uploaded files by release; too large to be remembered for every request. */
export const packages = defineState(() => new Map<number, Buffer>(), { lasting: true })

export const packageOf = (db: Database, { id }: AppRelease) => db(packages).get(id) ?? placeholder

const fileName = ({ versionName }: AppRelease) => `tavora-${versionName}.apk`

/** What publishing an Android release puts beside the download page. */
export async function appPackage(app: FastifyInstance, { db }: { db: Database }): Promise<void> {
  const newest = () => db(releases).rows.findLast(({ status }) => status === 'PUBLISHED')

  app.get('/release.json', (_request, reply) => {
    const release = newest()
    if (!release) return reply.code(404).send()
    return reply.header('cache-control', 'no-cache').send({
      versionName: release.versionName,
      publishedDate: release.publishedAt?.slice(0, 10),
      bytes: release.bytes,
      downloadUrl: `/downloads/${fileName(release)}`,
      sha256: release.sha256,
    })
  })
  app.get<{ Params: { version: string } }>('/tavora-:version', ({ params }, reply) => {
    // Links that were given out still work after a withdrawal.
    const release =
      params.version === 'release.apk'
        ? newest()
        : db(releases).rows.find((each) => each.publishedAt && fileName(each) === `tavora-${params.version}`)
    return release ? reply.type(APK_TYPE).send(packageOf(db, release)) : reply.code(404).send()
  })
}

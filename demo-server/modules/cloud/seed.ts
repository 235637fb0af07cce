/*
 * Fills an empty drive with sample content: two company spaces, files in two personal ones, a
 * second version, previews, stars, shares and one open request. Most of it goes through the same
 * functions that serve real requests, so the checks and notes of those apply here too. Each step
 * runs under a clock set back by a number of days, and so the day counts, not the order of the
 * code, decide how the history reads. A later step on a file therefore needs a smaller count than
 * the one that added it.
 */
import { actor, type Actor } from '../../access.ts'
import { atTime, moment } from '../../clock.ts'
import { companyName } from '../../people.ts'
import type { Database } from '../../state.ts'
import { writeOffice } from './officeFiles.ts'
import { askForAccess } from './requests.ts'
import { addEntry, addSpace, addVersion, entries, GIB, homeOf, note, shares, type Entry } from './store.ts'

const doc = (...lines: string[]) => writeOffice('docx', [lines])
/**
 * Each string is a row and each space starts a new cell, so a cell cannot contain a space. The
 * slides below are split at "|" in the same way.
 */
const sheet = (...rows: string[]) =>
  writeOffice(
    'xlsx',
    rows.map((row) => row.split(' ')),
  )
const slides = (...pages: string[]) =>
  writeOffice(
    'pptx',
    pages.map((page) => page.split('|')),
  )
const text = (...lines: string[]) => Buffer.from(lines.join('\n'))

/** Two seconds of a fading tone, as a WAV file of 8,000 bytes a second. */
function chime(): Buffer {
  // The wave swings around 128, the silence of 8-bit sound, and stays between 68 and 188, so it
  // fits a byte. The last factor falls from 1 towards 0 and makes the fade.
  const samples = Uint8Array.from(
    { length: 16_000 },
    (_, at) => 128 + 60 * Math.sin(at * 0.62) * (1 - at / 16_000),
  )
  const numbers = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer)
  // The format block of 16 bytes. Two of its numbers pack a pair of 16-bit fields each: 0x1_0001
  // is PCM with one channel, 0x8_0001 is one byte per frame with 8 bits per sample.
  const format = numbers(16, 0x1_0001, 8000, 8000, 0x8_0001)
  const parts = [
    'RIFF',
    numbers(36 + samples.length),
    'WAVEfmt ',
    format,
    'data',
    numbers(samples.length),
    samples,
  ]
  return Buffer.concat(parts.map((part) => Buffer.from(part)))
}

export function seedDrive(db: Database): void {
  const [admin, manager, sales, hr] = [
    actor(db, 'admin'),
    actor(db, 'luyuan'),
    actor(db, 'sales'),
    actor(db, 'hr'),
  ]
  // Spreads the times over the day by the count itself: 90 days ago becomes 16:36, from 10 + 6 and
  // 20 + 16. Hours stay within 10 to 16 and minutes within 20 to 56, so both have two digits.
  const daysAgo = <T>(days: number, work: () => T) =>
    atTime(moment(-days, `${10 + (days % 7)}:${20 + (days % 37)}:00`), work)
  // Leaving data out adds a folder, which later calls take as their target.
  const add = (days: number, by: Actor, folder: Entry, name: string, data?: Buffer) =>
    daysAgo(days, () => addEntry(by, folder, name, data))
  // Gives back the root folder of the new space, since that is what add needs.
  const space = (by: Actor, name: string, publicRole: 'downloader' | 'editor') =>
    db(entries).get(addSpace(db, by.user, 'COMPANY', { name, publicRole, quotaBytes: 50 * GIB }).rootId)
  const share = (by: Actor, file: Entry, targets: number[]) =>
    db(shares).insert({
      fileId: file.id,
      createBy: by.user.id,
      scope: 'USER',
      targets,
      role: 'viewer',
      expiresAt: moment(30, '18:00:00'),
      revoked: false,
    })

  const common = space(admin, '公司资料', 'downloader')
  const rules = add(90, admin, common, '规章制度')
  const handbook = add(
    88,
    hr,
    rules,
    '员工手册.docx',
    doc(
      `${companyName}员工手册`,
      '',
      '一、工作时间：周一至周五 8:30–17:30。',
      '二、请假须提前一天在系统中提交申请。',
    ),
  )
  add(
    60,
    admin,
    rules,
    '信息安全规范.md',
    text('# 信息安全规范', '', '- 不与他人共用账号', '- 对外发送文件请使用带提取码的外链', ''),
  )
  const products = add(80, admin, common, '产品资料')
  const deck = add(
    21,
    sales,
    products,
    '温控器产品介绍.pptx',
    slides(
      `智能温控器|${companyName}`,
      '产品特点|控温精度 ±0.5 ℃|远程控制与分时段节能',
      '服务承诺|两年质保|48 小时内上门',
    ),
  )
  add(14, admin, products, '按键提示音.wav', chime())

  const projects = space(manager, '项目协作', 'editor')
  const plan = add(
    12,
    manager,
    projects,
    '新品试产计划.xlsx',
    sheet('阶段 负责人 天数', '样机验证 郭辰 10', '小批试产 邓军 15'),
  )
  // Comes 8 days after the plan was added, and by somebody other than its owner.
  daysAgo(4, () =>
    addVersion(
      admin,
      plan,
      sheet('阶段 负责人 天数', '样机验证 郭辰 10', '小批试产 邓军 12', '量产评审 蔡文 2'),
      'office_save',
    ),
  )
  add(
    3,
    manager,
    projects,
    '周例会纪要.docx',
    doc('周例会纪要', '', '1. 显示屏到货延迟两天，采购部跟进。', '2. 小批试产提前至下周三。'),
  )

  const mine = homeOf(db, admin.user)
  add(
    30,
    admin,
    add(30, admin, mine, '运维记录'),
    '服务器巡检.csv',
    text('项目,结果', '磁盘,正常', '备份,正常', ''),
  )
  const budget = add(
    6,
    admin,
    mine,
    '信息化预算.xlsx',
    sheet('项目 金额', '服务器续保 36000', '扫码枪 8400', '网络改造 52000'),
  )
  add(2, admin, mine, '待办事项.txt', text('更换仓库无线接入点', '为新同事开通账号', ''))
  // The mark is set directly, so trashedBy is not filled in; the admin can still restore or purge
  // the file as its owner.
  Object.assign(add(40, admin, mine, '旧机房清单.txt', text('机柜 A：已搬迁')), { trashedAt: moment(-5) })
  const visits = add(
    5,
    sales,
    homeOf(db, sales.user),
    '客户拜访记录.docx',
    doc('杭州云栖暖通设备有限公司', '', '客户计划下季度追加 500 台，关注交期。'),
  )

  for (const by of [admin, sales])
    for (const file of [handbook, deck]) daysAgo(1, () => note(by, file, 'preview'))
  handbook.starredBy.push(admin.user.id, sales.user.id)
  share(sales, visits, [admin.user.id, manager.user.id])
  const { id } = share(admin, budget, [manager.user.id])
  // The share gives the manager read, while downloader also needs download, so askForAccess does
  // not refuse this as access already held. The share id makes the request show up with that
  // share.
  daysAgo(1, () => askForAccess(manager, budget, { role: 'downloader', reason: '预算会上需要打印' }, id))
}

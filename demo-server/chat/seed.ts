// What people have been talking about before a newcomer signs in.
import { people } from '../people.ts'
import { befriend } from './contacts.ts'
import { type Draft, directConversation, post, revoke, viewOf } from './conversations.ts'
import { createGroup, modifyGroup, setAdministrators } from './groups.ts'
import { nextId } from './ids.ts'
import { storeFile } from './media.ts'
import { addDealerStaff, dailyReports } from './seedCrowds.ts'
import { deliveryNotePicture, lineVideo, stockList, testBeeps } from './seedFiles.ts'
import type { Chat, ChatMessage, ChatState, Conversation, JsonObject } from './types.ts'
import { chatUserId } from './users.ts'

/**
 * All times here are in milliseconds, as in chat.now().
 */
const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
/**
 * China keeps UTC+8 all year without summer time, so a constant is enough. It makes clock times
 * come out the same whatever time zone the server runs in.
 */
const CHINA_OFFSET = 8 * HOUR

/**
 * The long form of a line, for anything but plain text. A bare string is short for type 'txt' with
 * that text.
 */
interface Said {
  type: string
  /**
   * A file entry names a key of what seedFiles returns. The whole content is then replaced by that
   * file's description, so other fields beside it would be lost.
   */
  content: JsonObject
  /**
   * Usernames, which seedTalks turns into user ids.
   */
  mentions?: string[]
  /** Quotes the message before it. */
  quotes?: boolean
  /**
   * The message is posted like the others and then revoked by its sender, so it passes through the
   * same steps as a real one.
   */
  revoked?: boolean
}

/** [when, who, what]: "2d 09:12" is a clock time two days ago, "35m" so many minutes ago. */
type Line = [when: string, username: string, said: string | Said]

/**
 * People are given by username here and turned into ids in seedTalks.
 */
interface Talk {
  /** Two people talk directly, more make a group, whose owner comes first. */
  between: string[]
  /**
   * Its presence decides between a group and a direct talk, not the number of people.
   */
  group?: {
    name: string
    notice?: string
    introduction?: string
    administrators?: string[]
    /**
     * Makes this group's id the companyGroupId of the state. There is one such id, so a second
     * group marked like this would replace the first.
     */
    isForAll?: boolean
  }
  /** The dealers' staff belong to the group too. */
  withDealers?: boolean
  /**
   * Oldest first: they are posted in this order, the first one dates the founding of a group, and
   * a quote refers to the line before.
   */
  lines: Line[]
  /** How many of the last messages somebody hasn't read yet. */
  unread?: Record<string, number>
}

/**
 * An unknown username throws on the missing person, so a typing error shows at once. TALKS calls
 * this while the module loads, so it must be declared above it, as must forwarded.
 */
const idOf = (username: string) => chatUserId(people.find((person) => person.username === username)!.id)

/**
 * The content is JSON text and not an object, so a forwarded message holds JSON within JSON.
 */
const forwarded = (senderName: string, text: string) => ({
  senderName,
  contentType: 'txt',
  content: JSON.stringify({ text }),
})

/**
 * Built once when the module loads, while the times stay relative and are worked out in seedTalks.
 * In the first talk the group's owner is whoever comes first in people with a deptId above 0, so
 * reordering that list can change the owner.
 */
const TALKS: Talk[] = [
  {
    between: people.filter((person) => person.deptId > 0).map((person) => person.username),
    group: {
      isForAll: true,
      name: '远帆全员群',
      notice: '请大家每天下班前完成当日单据的过账。',
      administrators: ['hr', 'luyuan'],
    },
    lines: [
      ['6d 09:00', 'hr', '各位同事早上好，本月的消防演练定在周四下午三点，请各部门提前安排好值守。'],
      ['6d 09:04', 'dengjun', '装配车间收到，我们留两个人看线。'],
      ['6d 09:06', 'panlei', '贴片车间收到。'],
      ['3d 17:30', 'luyuan', '这个月的订单交付率到了 96%，辛苦大家了。'],
      ['3d 17:33', 'zhouming', '客户反馈也不错，继续保持。'],
      ['1d 08:45', 'admin', { type: 'ntf.group', content: { text: '请大家每天下班前完成当日单据的过账。' } }],
      ['1d 16:20', 'maoyi', '体检报告到了，请到人事行政部领取，下周五前有效。'],
    ],
    unread: { admin: 1, sales: 1, warehouse: 2 },
  },
  {
    between: ['zhouming', 'sales', 'admin', 'planner', 'zhengkai', 'warehouse', 'caiwen', 'buyer', 'chenyue'],
    group: {
      name: '订单交付协调',
      introduction: '每天同步在制订单、缺料和发货。',
      administrators: ['sales'],
    },
    lines: [
      ['2d 09:05', 'planner', '杭州云栖的温控器订单排在周三上线，目前缺显示屏 200 片。'],
      ['2d 09:11', 'buyer', '显示屏厦门明视今天发货，物流说明天上午到。'],
      ['2d 09:12', 'warehouse', '好，到货我直接安排来料检。'],
      ['1d 10:02', 'warehouse', '显示屏已到，200 片，已送检。'],
      ['1d 11:40', 'caiwen', '来料检验合格，可以入库。'],
      ['1d 11:42', 'zhengkai', '收到，下午领料上线。'],
      [
        '52m',
        'sales',
        {
          type: 'txt',
          content: { text: '@沈嘉禾 发货单打印的二维码扫不出来，能帮忙看一下吗？' },
          mentions: ['admin'],
        },
      ],
      ['47m', 'warehouse', '我这边也是，昨天更新打印模板之后就这样了。'],
    ],
    unread: { admin: 2, zhouming: 2 },
  },
  {
    between: ['admin', 'sales', 'warehouse', 'yuhong', 'planner', 'buyer', 'caiwen', 'hr'],
    group: { name: '系统上线支持群', introduction: '各部门关键用户，有问题在这里反馈。' },
    lines: [
      ['5d 14:10', 'yuhong', '应收对账单导出来的金额列是文本，求和不了。'],
      ['5d 14:25', 'admin', '已经修好，重新导出一次就可以。'],
      ['5d 14:31', 'yuhong', '好了，谢谢！'],
      ['2d 15:20', 'buyer', '采购合同能不能直接从请购单带过来？'],
      ['2d 15:28', 'admin', '可以，在请购单详情里点“生成采购订单”，会把明细和需求日期一起带过去。'],
      ['2d 15:29', 'buyer', '找到了，方便多了。'],
    ],
  },
  {
    between: ['admin', 'sales'],
    lines: [
      ['4d 10:15', 'sales', '嘉禾，新来的实习生需要开一个只能看报价的账号。'],
      ['4d 10:18', 'admin', '可以，名字和工号发我。'],
      ['4d 10:20', 'sales', '工号 YF0231，先开三个月。'],
      ['4d 10:41', 'admin', '开好了，初始密码已经发到邮箱，首次登录要改。'],
      ['4d 10:42', 'sales', '太快了，谢谢！'],
      ['38m', 'sales', '发货单的二维码我截了图，你看看是不是模板的问题。'],
      ['37m', 'sales', { type: 'img', content: { file: 'deliveryNote' } }],
    ],
    unread: { admin: 2 },
  },
  {
    between: ['admin', 'warehouse'],
    lines: [
      ['1d 14:02', 'warehouse', 'B 区的扫码枪连不上无线网了。'],
      ['1d 14:05', 'admin', '我远程看了，是密码更新没同步，重启一下再试。'],
      ['1d 14:16', 'warehouse', '可以了。盘点表我放这里，你帮我导一下期初。'],
      ['1d 14:17', 'warehouse', { type: 'file', content: { file: 'stockList' } }],
      ['1d 14:30', 'admin', '收到，今天晚上导入，明早你核对。'],
      ['1d 14:31', 'warehouse', '好的。'],
    ],
  },
  {
    between: ['admin', 'luyuan'],
    lines: [
      ['3d 18:02', 'luyuan', '经营看板上能不能加一个回款趋势？周一例会要用。'],
      ['3d 18:10', 'admin', '可以，我和余红确认一下口径，周日之前放上去。'],
      ['3d 18:11', 'luyuan', '好。'],
      ['2d 20:36', 'admin', '回款趋势已经加到首页，可以按部门切换。'],
      ['2d 20:50', 'luyuan', '看到了，很清楚。'],
    ],
  },
  {
    between: ['admin', 'yuhong'],
    lines: [
      ['1d 17:45', 'yuhong', '这个月结账前要锁哪些模块？'],
      ['1d 17:52', 'admin', '先锁出入库，再跑成本，最后锁总账。清单我发群里。'],
    ],
  },
  {
    between: ['sales', 'planner'],
    lines: [
      ['2d 13:30', 'sales', '南京安居那张加急单，周五能出货吗？'],
      ['2d 13:42', 'planner', '贴片周三晚上出，装配两天，周五下午可以发。'],
      ['2d 13:43', 'sales', '那我回复客户周五。'],
      ['26m', 'planner', '外壳要晚半天到，发货可能挪到周六上午，先跟你说一声。'],
    ],
    unread: { sales: 1 },
  },
  {
    between: ['sales', 'warehouse'],
    lines: [
      ['1d 09:20', 'sales', '广州南粤的货今天能发吗？'],
      ['1d 09:24', 'warehouse', '装车了，下午两点走。运单号晚点录进系统。'],
      ['1d 14:08', 'warehouse', '已发车，运单已录。'],
      ['1d 14:10', 'sales', '收到，谢谢赵哥。'],
    ],
  },
  {
    between: ['warehouse', 'buyer'],
    lines: [
      ['1d 15:30', 'warehouse', '东莞锐铭送来的外壳少了两箱，送货单是 20 箱，实收 18 箱。'],
      ['1d 15:36', 'buyer', '先按实收入库，我让供应商补发。'],
      ['1d 15:37', 'warehouse', '好，差异已经写在备注里。'],
      ['18m', 'buyer', '补发的两箱今天下午到，麻烦留意一下。'],
    ],
    unread: { warehouse: 1 },
  },
  {
    between: ['supplier', 'buyer'],
    lines: [
      ['2d 11:00', 'supplier', '何经理，主控芯片下月起交期改为六周，请提前下单。'],
      ['2d 11:20', 'buyer', '收到，我们这周把下季度的需求给你。'],
    ],
  },
  {
    between: ['dealer', 'sales'],
    lines: [
      ['1d 10:05', 'dealer', '林经理，新款温控器的样机什么时候能寄过来？'],
      ['1d 10:12', 'sales', '今天寄两台，附上安装说明。'],
      ['1d 10:13', 'dealer', '好的，辛苦。'],
    ],
  },
  {
    between: ['admin', 'zhengkai'],
    lines: [
      ['2d 09:30', 'zhengkai', { type: 'call', content: { mediaType: 'voice', result: 'timeout' } }],
      [
        '2d 09:41',
        'admin',
        { type: 'call', content: { mediaType: 'video', result: 'hangup', duration: 204 } },
      ],
      ['2d 09:46', 'zhengkai', '二号线的报工终端一直报警，我录给你。'],
      ['2d 09:47', 'zhengkai', { type: 'voice', content: { file: 'testBeeps' } }],
      ['2d 09:48', 'zhengkai', { type: 'video', content: { file: 'lineVideo' } }],
      ['2d 09:55', 'admin', { type: 'txt', content: { text: '是网线松了。' }, revoked: true }],
      ['2d 09:56', 'admin', '看着像工位没绑定，我过来一趟。你在哪个车间？'],
      ['2d 09:57', 'zhengkai', { type: 'txt', content: { text: '装配车间，从东门进。' }, quotes: true }],
      [
        '2d 09:57',
        'zhengkai',
        {
          type: 'loc',
          content: {
            name: '装配车间东门',
            address: '苏州工业园区星湖街',
            latitude: 31.2989,
            longitude: 120.7312,
          },
        },
      ],
      ['2d 11:10', 'admin', '已经好了。标签重打的事找仓库，这是上次的结论。'],
      ['2d 11:10', 'admin', { type: 'x.vemla.card', content: { userId: idOf('warehouse'), name: '赵国强' } }],
      [
        '2d 11:11',
        'admin',
        {
          type: 'forward',
          content: {
            title: '赵国强的聊天记录',
            messages: [
              forwarded('沈嘉禾', '标签破损的料，车间能自己重打吗？'),
              forwarded('赵国强', '统一到仓库重打，批次号才不会乱。'),
              forwarded('沈嘉禾', '好，我转告车间。'),
            ],
          },
        },
      ],
      [
        '2d 11:12',
        'admin',
        { type: 'x.vemla.agent', content: { text: '助手小结：二号线终端未绑定工位，重新绑定后恢复正常。' } },
      ],
      ['2d 11:20', 'zhengkai', '明白，谢谢！'],
    ],
  },
  {
    between: ['zhengkai', 'admin', 'planner', 'dengjun', 'panlei', 'caiwen'],
    group: { name: '车间日报', introduction: '各车间每天下班前报产量。' },
    lines: dailyReports(),
  },
  {
    between: ['zhouming', 'sales', 'admin', 'dealer'],
    group: { name: '全国经销商交流群', notice: '价格政策以门户公告为准。', administrators: ['sales'] },
    withDealers: true,
    lines: [
      ['8d 10:00', 'zhouming', '欢迎各位伙伴，新品资料和培训安排都会发在这个群里。'],
      ['8d 10:06', 'dealer', '收到，期待新款温控器。'],
      ['7d 15:00', 'sales', '安装培训每周三下午线上进行，报名请找各自的业务员。'],
    ],
  },
]

function momentOf(when: string, now: number): number {
  // The clock form ends in a digit, so the final "m" is enough to tell the two apart. At 10:00,
  // "35m" gives 09:25.
  if (when.endsWith('m')) return now - Number(when.slice(0, -1)) * MINUTE
  // Any other format gives null here and throws when it is taken apart.
  const [, days, hours, minutes] = /^(\d+)d (\d\d):(\d\d)$/.exec(when)!
  // Rounding down alone would find midnight in UTC. At 20:00 UTC it is already 04:00 the next day
  // in China: adding 8 hours, rounding down and taking them off again gives 16:00 UTC, which is
  // midnight there.
  const midnight = Math.floor((now + CHINA_OFFSET) / DAY) * DAY - CHINA_OFFSET
  // Days are calendar days and not spans of 24 hours from now. "2d 09:12" is today's midnight
  // minus 48 hours plus 9 hours 12 minutes, so 38 hours 48 minutes before midnight, at whatever
  // hour the server starts.
  return midnight - Number(days) * DAY + Number(hours) * HOUR + Number(minutes) * MINUTE
}

/**
 * Stores the sample files and returns message contents for them, under the names that the lines in
 * TALKS use. A name that is missing here isn't reported: the message would keep its bare file
 * entry.
 */
function seedFiles(state: ChatState): Record<string, JsonObject> {
  const note = storeFile(state, {
    name: '发货单截图.svg',
    mime: 'image/svg+xml',
    data: Buffer.from(deliveryNotePicture()),
  })
  const list = storeFile(state, {
    name: 'B区盘点表.csv',
    mime: 'text/csv',
    data: Buffer.from(stockList),
  })
  // The size is the number of bytes in the buffer, not of characters, which matters for the
  // Chinese text in the list.
  const describe = ({ id, name, mime, data }: typeof note) => ({ ossId: id, name, mime, size: data.length })
  // The 4 is repeated as the duration below, and the two have to change together.
  const beeps = storeFile(state, { name: 'voice.wav', mime: 'audio/wav', data: testBeeps(4) })
  const video = storeFile(state, { name: '二号线终端.webm', mime: 'video/webm', data: lineVideo })
  // Widths, heights and durations are written by hand and not read from the files, so a changed
  // picture or video needs new numbers here.
  return {
    deliveryNote: { ...describe(note), width: 960, height: 640 },
    stockList: describe(list),
    testBeeps: { ...describe(beeps), duration: 4 },
    lineVideo: { ...describe(video), width: 640, height: 360, duration: 3, coverUrl: '' },
  }
}

/**
 * Copies what a quote shows, so it doesn't depend on finding the original again. The preview is
 * the text of the message, and stays undefined for contents without one.
 */
function quoteOf({ clientMsgId, senderId, meta, type, content }: ChatMessage): JsonObject {
  return { clientMsgId, senderId, senderName: meta.senderName, contentType: type, preview: content.text }
}

/**
 * The users must already be in the state, since they are looked up without a check. Meant for a
 * fresh state: a second run would store the files and post the messages again.
 */
export function seedTalks(chat: Chat): void {
  const { state } = chat
  const files = seedFiles(state)
  // Read once, so that all lines are measured from the same moment even if seeding takes a while.
  const now = chat.now()
  for (const { between, group, withDealers, lines, unread = {} } of TALKS) {
    // Keeps the order of between, so members[0] is the owner of a group.
    const members = between.map(idOf)
    // A copy of chat with another clock but the same state, so what is done through it lands in
    // the real data. The group is set up five minutes before its first line: one that starts at
    // "6d 09:00" dates from 08:55.
    const past: Chat = { ...chat, now: () => momentOf(lines[0]![0], now) - 5 * MINUTE }
    let conversation: Conversation
    if (group) {
      const created = createGroup(
        past,
        members[0]!,
        members.slice(1).map((userId) => ({ userId })),
        group.name,
      )
      // Done in the owner's name, like the choice of administrators below. A notice or
      // introduction that the talk doesn't give is passed as undefined.
      modifyGroup(past, members[0]!, {
        groupId: created.id,
        groupNotice: group.notice,
        groupIntroduction: group.introduction,
      })
      const administrators = (group.administrators ?? []).map((username) => ({ userId: idOf(username) }))
      if (administrators.length) setAdministrators(past, members[0]!, created.id, administrators, true)
      if (group.isForAll) state.companyGroupId = created.id
      // Works on the group directly and leaves members as it is, so the loop that sets the read
      // positions doesn't cover staff who aren't named in between.
      if (withDealers) addDealerStaff(state, created)
      conversation = state.conversations.get(`g_${created.id}`)!
    } else {
      // Business partners aren't everybody's friends, only of those who deal with them.
      befriend(state.users.get(members[0]!)!, state.users.get(members[1]!)!)
      conversation = directConversation(chat, members[0]!, members[1]!)
    }
    for (const [when, username, said] of lines) {
      // Brings both forms of a line to one shape, so the code below needn't tell them apart.
      const { type, content, mentions, quotes, revoked }: Said =
        typeof said === 'string' ? { type: 'txt', content: { text: said } } : said
      const senderId = idOf(username)
      // Must be built before post runs, because a quote takes the last message of the conversation
      // at this point. In a direct talk the target is the member who isn't the sender. Contents
      // without a file entry find nothing in files and are used as they are.
      const draft: Draft = {
        senderId,
        target: conversation.groupId ?? members.find((id) => id !== senderId)!,
        toGroup: conversation.groupId !== null,
        clientMsgId: `seed-${nextId(state)}`,
        type,
        content: files[String(content.file)] ?? content,
        meta: {
          ...(mentions && { mentions: mentions.map(idOf) }),
          ...(quotes && { quote: quoteOf(conversation.messages.at(-1)!) }),
        },
      }
      // The clock stands still at the time of this line, so a message and its revocation bear the
      // same moment.
      const then: Chat = { ...chat, now: () => momentOf(when, now) }
      post(then, draft)
      // Has to follow post, as it finds the message by the clientMsgId of the draft.
      if (revoked) revoke(then, senderId, conversation.id, draft.clientMsgId)
    }
    // Runs after all lines are posted, since it counts back from the final number of messages.
    for (const userId of members) {
      const { username } = state.users.get(userId)!
      const view = viewOf(conversation, userId)
      // Somebody with 2 unread out of 8 messages has read up to 6; whoever isn't listed in unread
      // has read everything. Both positions are set alike, so nothing read is left to confirm.
      view.readSeq = view.confirmedSeq = conversation.messages.length - (unread[username] ?? 0)
    }
  }
  // No talk above brings these two together directly, so the loop hasn't made them friends and the
  // request is still open. Its time is three hours before the start.
  state.friendRequests.push({
    id: nextId(state),
    version: 1,
    from: idOf('supplier'),
    to: idOf('admin'),
    description: '您好，我是无锡恒芯的顾洋，想请教供应商门户的使用。',
    createTime: now - 3 * HOUR,
  })
}

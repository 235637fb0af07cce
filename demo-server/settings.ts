// The system parameters: an administrator changes them in the client, and some of them reach the sign-in page.
import type { SystemConfig } from '../src/api/system/auth.ts'
import type { Text } from './answers.ts'
import { defineState, type Database } from './state.ts'

/**
 * `value` and `defaultValue` are strings whatever the `type`: a BOOL holds 'true' or 'false', a
 * NUMBER its digits, a SELECT the first half of one of its `options`. Whoever reads a value turns
 * it back, as publicConfig does with `isOn` and `Number`.
 */
export interface Setting {
  key: string
  group: string
  groupLabel: Text
  label: Text
  type: 'BOOL' | 'SELECT' | 'NUMBER' | 'TEXT' | 'TEXTAREA'
  value: string
  defaultValue: string
  options?: [value: string, label: Text][]
  min?: number
  max?: number
  remark?: Text
}

export const TENANT_NAME = 'Tavora'

/** One password for all demo accounts; the sign-in page fills it in. */
export const demoPassword = process.env.DEMO_PASSWORD || 'Tavora123'

/**
 * The labels are pairs with the Chinese text first, because publicConfig spreads them into
 * `say(zh, en)`. There the user name also serves as the `kind` of the account.
 */
export const demoAccounts: { username: string; label: Text }[] = [
  { username: 'admin', label: ['系统管理员', 'Administrator'] },
  { username: 'sales', label: ['销售', 'Salesperson'] },
  { username: 'buyer', label: ['采购员', 'Buyer'] },
  { username: 'planner', label: ['生产计划员', 'Production planner'] },
  { username: 'accountant', label: ['会计', 'Accountant'] },
  { username: 'warehouse', label: ['仓库管理员', 'Warehouse keeper'] },
  { username: 'tangli', label: ['质检员', 'Quality inspector'] },
  { username: 'dengjun', label: ['车间主管', 'Workshop manager'] },
  { username: 'hr', label: ['人事', 'HR manager'] },
  { username: 'supplier', label: ['供应商', 'Supplier'] },
  { username: 'dealer', label: ['经销商', 'Dealer'] },
]

/**
 * A parameter as it is written in the list below. `group` fills in the three fields left out, so a
 * row can't begin with anything but its default.
 */
type Row = Omit<Setting, 'group' | 'groupLabel' | 'value'>

/**
 * Copies the rows, adds the group's key and label, and lets `value` start from `defaultValue`:
 * `passwordMinLength` is '8' until `configure` writes something else.
 */
const group = (key: string, groupLabel: Text, rows: Row[]): Setting[] =>
  rows.map((row) => ({ ...row, group: key, groupLabel, value: row.defaultValue }))

/**
 * The list is built anew inside the function, once for each database, so changing a row on one
 * server leaves the others alone. Keys must be unique across all groups, since `setting` and
 * `configure` search by key alone and stop at the first match.
 */
export const settings = defineState((): Setting[] => [
  ...group(
    'general',
    ['基本设置', 'General'],
    [
      {
        key: 'systemName',
        label: ['系统名称', 'System name'],
        type: 'TEXT',
        defaultValue: 'Tavora',
        max: 32,
      },
      {
        key: 'watermark',
        label: ['页面水印', 'Page watermark'],
        type: 'BOOL',
        defaultValue: 'false',
        remark: ['页面上显示当前用户的姓名', 'Pages show the name of the signed-in user'],
      },
      {
        key: 'attachmentMaxMb',
        label: ['附件大小上限（MB）', 'Largest attachment (MB)'],
        type: 'NUMBER',
        defaultValue: '20',
        min: 1,
        max: 500,
      },
    ],
  ),
  ...group(
    'login',
    ['登录', 'Sign-in'],
    [
      {
        key: 'tenantEnabled',
        label: ['登录时填写租户', 'Ask for the tenant'],
        type: 'BOOL',
        defaultValue: 'false',
      },
      {
        key: 'captchaMode',
        label: ['验证码', 'Captcha'],
        type: 'SELECT',
        defaultValue: 'OFF',
        options: [
          ['OFF', ['不使用', 'Off']],
          ['AFTER_FAILURE', ['登录失败后', 'After a failed sign-in']],
          ['ALWAYS', ['始终', 'Always']],
        ],
      },
      {
        key: 'showDemoAccount',
        label: ['显示演示账号', 'Show demo accounts'],
        type: 'BOOL',
        defaultValue: 'true',
      },
      {
        key: 'demoMode',
        label: ['演示模式', 'Demo mode'],
        type: 'BOOL',
        defaultValue: 'false',
        remark: [
          '登录页自动填写演示账号；除本页外，所有人只能查看数据',
          'The sign-in page fills in a demo account, and nothing but this page can be changed',
        ],
      },
    ],
  ),
  ...group(
    'password',
    ['密码', 'Passwords'],
    [
      {
        key: 'passwordMinLength',
        label: ['最小长度', 'Minimum length'],
        type: 'NUMBER',
        defaultValue: '8',
        min: 4,
        max: 32,
      },
      {
        key: 'passwordComplexity',
        label: ['复杂度', 'Complexity'],
        type: 'SELECT',
        defaultValue: 'LETTER_DIGIT',
        options: [
          ['NONE', ['不限', 'Any']],
          ['LETTER_DIGIT', ['字母和数字', 'Letters and digits']],
          ['MIXED_CASE_DIGIT', ['大小写字母和数字', 'Both cases and digits']],
          ['LETTER_DIGIT_SYMBOL', ['字母、数字和符号', 'Letters, digits and symbols']],
        ],
      },
    ],
  ),
  ...group(
    'map',
    ['地图', 'Map'],
    [
      {
        key: 'mapWebKey',
        label: ['天地图浏览器端 Key', 'Tianditu browser key'],
        type: 'TEXT',
        defaultValue: '',
        max: 32,
        remark: ['用于在地图上选择打卡地点', 'For choosing the offices of attendance rules on a map'],
      },
    ],
  ),
  ...group(
    'agreements',
    ['登录协议', 'Agreements'],
    [
      {
        key: 'agreementVersion',
        label: ['协议版本', 'Version'],
        type: 'TEXT',
        defaultValue: '1.0',
        max: 32,
        remark: [
          'Android App 登录前须同意协议；版本为空时，任何人都无法登录 App',
          'The Android app asks for consent before a sign-in. Without a version, nobody can sign in there.',
        ],
      },
      {
        key: 'agreementInBrowser',
        label: ['网页登录也须同意', 'Ask in browsers, too'],
        type: 'BOOL',
        defaultValue: 'false',
      },
      {
        key: 'userAgreement',
        label: ['用户协议', 'User agreement'],
        type: 'TEXTAREA',
        max: 20000,
        defaultValue:
          '本系统供企业内部及其合作伙伴办理业务使用。\n\n一、请妥善保管账号和密码，不得转借他人。\n二、系统中的数据归企业所有，未经许可不得对外提供。\n三、用户应对以本人账号进行的操作负责。',
      },
      {
        key: 'privacyPolicy',
        label: ['隐私政策', 'Privacy policy'],
        type: 'TEXTAREA',
        max: 20000,
        defaultValue:
          '我们仅收集办理业务所必需的信息。\n\n一、账号信息：姓名、手机号、邮箱，用于登录和联系。\n二、考勤信息：打卡时的位置和设备，仅在打卡时读取。\n三、您可以联系系统管理员查询、更正或删除个人信息。',
      },
    ],
  ),
])

/**
 * Gives the text as it is stored, which may be empty, as `mapWebKey` is at first. An unknown key
 * throws, so a misspelt one isn't mistaken for a parameter that is off.
 */
export function setting(db: Database, key: string): string {
  const found = db(settings).find((each) => each.key === key)
  if (!found) throw new Error(`No system parameter ${key}`)
  return found.value
}

/** Changes settings by key, as the administrator's page does. */
export function configure(db: Database, values: Record<string, string | number | boolean>): void {
  // Entries are applied one after the other: those before an unknown key have been written when it
  // throws. createServer calls this before the modules' seeds run, so these can already read the
  // new values.
  for (const [key, value] of Object.entries(values)) {
    const found = db(settings).find((each) => each.key === key)
    if (!found) throw new Error(`No system parameter ${key}`)
    // The row is changed in place. `true` becomes 'true', the very text that `isOn` compares with,
    // and 12 becomes '12'.
    found.value = String(value)
  }
}

/** The Android app, by its user agent, always has to ask for consent. */
export function publicConfig(
  db: Database,
  say = (zh: string, _en: string) => zh,
  userAgent = '',
): SystemConfig {
  const text = (key: string) => setting(db, key)
  // Only the exact text 'true' counts as on; 'TRUE', '1' and an empty value are off.
  const isOn = (key: string) => text(key) === 'true'
  const asksConsent = isOn('agreementInBrowser') || userAgent.includes('TavoraApp/')
  // False where no consent is asked for, and empty when the version is blank; both give
  // `agreements: null` below. With the defaults a browser gets null, while an agent containing
  // TavoraApp/ gets version 1.0 and both texts.
  const version = asksConsent && text('agreementVersion').trim()
  // With `showDemoAccount` off, the accounts and their password are left out of the answer, not
  // merely marked as hidden. A number that is empty, zero or unreadable falls back: '' gives 8 for
  // the password length, '12' gives 12.
  return {
    tenantEnabled: isOn('tenantEnabled'),
    systemName: text('systemName'),
    showDemoAccount: isOn('showDemoAccount'),
    demoAccounts: isOn('showDemoAccount')
      ? demoAccounts.map(({ username, label }) => ({ username, kind: username, label: say(...label) }))
      : [],
    demoPassword: isOn('showDemoAccount') ? demoPassword : '',
    watermark: isOn('watermark'),
    captchaMode: text('captchaMode') as SystemConfig['captchaMode'],
    passwordMinLength: Number(text('passwordMinLength')) || 8,
    passwordComplexity: text('passwordComplexity'),
    attachmentMaxMb: Number(text('attachmentMaxMb')) || 20,
    demoMode: isOn('demoMode'),
    agreements: version
      ? { version, userAgreement: text('userAgreement'), privacyPolicy: text('privacyPolicy') }
      : null,
  }
}

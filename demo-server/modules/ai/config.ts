// The settings that decide what is switched on, and what the features have used. No provider is ever called.
import type {
  AiConfig,
  AiConfigPayload,
  AiConfigStatus,
  AiProviderOption,
  AiTestResult,
  AiTokens,
  AiUsage,
} from '../../../src/api/ai/config.ts'
import type { AiFeature } from '../../../src/enums.ts'
import { userName, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { defineState, defineTable, type Database, type Row } from '../../state.ts'

/**
 * CUSTOM has no default address, which is why withStoredKey insists on one for it.
 */
const PROVIDERS: AiProviderOption[] = [
  { value: 'DEEPSEEK', defaultBaseUrl: 'https://api.deepseek.com' },
  { value: 'QWEN', defaultBaseUrl: 'https://dashscope.aliyuncs.com/compatible-mode/v1' },
  { value: 'ZHIPU', defaultBaseUrl: 'https://open.bigmodel.cn/api/paas/v4' },
  { value: 'MOONSHOT', defaultBaseUrl: 'https://api.moonshot.cn/v1' },
  { value: 'DOUBAO', defaultBaseUrl: 'https://ark.cn-beijing.volces.com/api/v3' },
  { value: 'CUSTOM', defaultBaseUrl: '' },
]

/**
 * One record for the whole server. Saving changes it in place, and the next call of statusOf or
 * expectFeature goes by the new values.
 */
export const aiSettings = defineState((): AiConfigPayload => ({
  provider: 'CUSTOM',
  baseUrl: 'https://model.example.com/v1',
  apiKey: 'demo-stand-in',
  chatModel: 'demo-rules',
  visionModel: '',
  enabled: true,
  chatEnabled: true,
  extractEnabled: true,
  cleanseEnabled: true,
  reportEnabled: true,
  temperature: 0.3,
  maxTokens: 4096,
  monthlyTokenLimit: 2_000_000,
}))

/**
 * One row for each call of spend. The month is the first seven characters of the day, which lets
 * usesOfMonth compare it as a prefix.
 */
const uses = defineTable<Row & AiTokens & { feature: AiFeature; userId: number; month: string }>()

/**
 * Rows of earlier months stay in the table but no longer match, so usage starts from zero each
 * month.
 */
const usesOfMonth = (db: Database) => db(uses).rows.filter(({ month }) => day().startsWith(month))
const totalOf = (rows: AiTokens[]) => sumOf(rows, (row) => row.promptTokens + row.completionTokens)

/**
 * Without a key, a chat model or the main switch, features is empty, and expectFeature then
 * refuses whatever it is asked for. The vision model isn't needed for being configured.
 */
function statusOf(db: Database): AiConfigStatus {
  const { apiKey, chatModel, visionModel, enabled, ...on } = db(aiSettings)
  const configured = Boolean(apiKey && chatModel)
  const features = {
    CHAT: on.chatEnabled,
    EXTRACT: on.extractEnabled,
    CLEANSE: on.cleanseEnabled,
    REPORT: on.reportEnabled,
  }
  return { configured, vision: Boolean(visionModel), features: configured && enabled ? features : {} }
}

/**
 * To be called before the work, with spend after it.
 */
export function expectFeature(db: Database, feature: AiFeature): void {
  if (!statusOf(db).features?.[feature])
    throw new Refusal('该 AI 功能未启用', 'This AI feature is switched off')
  // A limit of 0 means no limit. Only past use is compared: at 1,999,999 of 2,000,000 one more
  // call passes, however large, and the next is refused.
  if (totalOf(usesOfMonth(db)) >= (db(aiSettings).monthlyTokenLimit || Infinity)) {
    throw new Refusal('本月的 AI 用量已达上限', "This month's AI limit has been reached")
  }
}

/** Counts what a model would have read and written, at two characters a token. */
export function spend({ db, user }: Actor, feature: AiFeature, read: unknown, written: unknown): AiTokens {
  // The length is that of the JSON, quotes and brackets included: "ping" has 6 characters and so
  // costs 3 tokens. Neither value may be undefined, which has no JSON to measure.
  const [promptTokens = 0, completionTokens = 0] = [read, written].map((each) =>
    Math.ceil(JSON.stringify(each).length / 2),
  )
  db(uses).insert({ feature, userId: user.id, month: day().slice(0, 7), promptTokens, completionTokens })
  return { promptTokens, completionTokens }
}

/**
 * Clients never get the stored key back, so an empty one in the body means that it is unchanged.
 * mustWork also demands a key and a chat model; settings saved while switched off may lack them.
 */
function withStoredKey(db: Database, body: AiConfigPayload, mustWork: boolean): AiConfigPayload {
  const settings = { ...body, apiKey: body.apiKey || db(aiSettings).apiKey }
  if (mustWork && (!settings.apiKey || !settings.chatModel)) {
    throw new Refusal('请填写 API Key 和对话模型', 'Enter the API key and the chat model')
  }
  if (settings.baseUrl ? !/^https?:\/\//.test(settings.baseUrl) : settings.provider === 'CUSTOM') {
    throw new Refusal('请填写以 http 开头的接口地址', 'Enter an endpoint that begins with http')
  }
  return settings
}

function usageOf(db: Database): AiUsage {
  const rows = usesOfMonth(db)
  // Makes one row for each feature or user that occurs this month, in order of first use; those
  // without a call are left out.
  const groupedBy = <Field extends 'feature' | 'userId'>(field: Field) =>
    [...new Set(rows.map((row) => row[field]))].map((key) => {
      const own = rows.filter((row) => row[field] === key)
      const [promptTokens, completionTokens] = [
        sumOf(own, (row) => row.promptTokens),
        sumOf(own, (row) => row.completionTokens),
      ]
      return { key, calls: own.length, promptTokens, completionTokens }
    })
  return {
    month: day().slice(0, 7),
    totalTokens: totalOf(rows),
    limit: db(aiSettings).monthlyTokenLimit,
    byFeature: groupedBy('feature'),
    byUser: groupedBy('userId').map((row) => ({ ...row, name: userName(db, row.key) })),
  }
}

export default defineModule({
  name: 'ai',
  menus: {
    '/ai': [
      {
        id: 14005,
        name: ['AI 设置', 'AI Settings'],
        path: 'settings',
        component: 'ai/settings/index',
        icon: 'SettingOutlined',
        perms: 'ai:config:list',
        buttons: { 'ai:config:edit': ['修改 AI 设置', 'Edit AI settings'] },
      },
    ],
  },

  routes({ db, get, post, put }) {
    const [reading, editing] = [{ perm: 'ai:config:list' }, { perm: 'ai:config:edit' }]

    // Asks for no permission, unlike the other routes here, and tells only what is switched on.
    get<AiConfigStatus>('/ai/config/status', () => statusOf(db))
    get<AiProviderOption[]>('/ai/config/providers', () => PROVIDERS, reading)
    get<AiUsage>('/ai/config/usage', () => usageOf(db), reading)
    get<AiConfig>(
      '/ai/config',
      () => {
        // The key itself is taken out of the answer. Its last four characters are shown only if it
        // has more than 12; a shorter one gives just the stars.
        const { apiKey, ...shown } = db(aiSettings)
        return {
          ...shown,
          apiKeySet: Boolean(apiKey),
          apiKeyMask: `****${apiKey.length > 12 ? apiKey.slice(-4) : ''}`,
        }
      },
      reading,
    )
    // The body is checked before anything is assigned, so refused settings leave the stored ones
    // as they were.
    put<void, AiConfigPayload>(
      '/ai/config',
      ({ body }) => void Object.assign(db(aiSettings), withStoredKey(db, body, body.enabled)),
      editing,
    )
    post<AiTestResult, AiConfigPayload>(
      '/ai/config/test',
      (call) => {
        // Checks the settings as submitted, without saving them. It doesn't ask expectFeature, so
        // a test works while the features are off, but its tokens count towards the month.
        const { chatModel } = withStoredKey(db, call.body, true)
        const reply = call.say(
          '演示服务器不连接真实模型，由固定规则代替。',
          'The demo server calls no model; fixed rules stand in.',
        )
        return { reply, model: chatModel, latencyMs: 0, ...spend(call, 'TEST', 'ping', reply) }
      },
      editing,
    )
  },
})

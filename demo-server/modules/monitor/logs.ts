/*
 * Keeps the operation log and the login log, both fed by one listener that hears of each served
 * request. The listener sends sign-ins to one log and changing requests to the other, and skips
 * the rest. Rows hold copies of names and addresses, so they stay readable after a user or menu
 * has changed. What was sent and answered passes through withoutSecrets before it is stored.
 */
import type { LoginLog, OperLog } from '../../../src/api/monitor/log.ts'
import { menus, sessions, users } from '../../access.ts'
import { FileAnswer } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { requestServed, type Served } from '../../served.ts'
import { defineState, Table, type Row } from '../../state.ts'
import { describeClient, placeOf } from './clients.ts'
import { isSecret, withoutSecrets } from './secrets.ts'

export const operLogs = defineState(() => new Table<OperLog>(), { lasting: true })
export const loginLogs = defineState(() => new Table<LoginLog>(), { lasting: true })

const SIGN_INS = ['/auth/login', '/auth/im/callback']
/** What the client sends by itself; the cloud drive keeps a log of its own. */
const UNLOGGED = /^\/(auth|system\/(message|chat)|(public\/)?cloud)(\/|$)/

/** The values of the dictionary sys_oper_type; the first pattern that a request matches decides. */
const OPER_TYPES: [pattern: RegExp, type: number][] = [
  [/^DELETE \/monitor\/online\//, 6],
  [/^DELETE .*\/(clean|cache\/names)$/, 7],
  [/^\w+ \/system\/role\/:id\/(users|data-scope)/, 4],
  [/import/, 8],
  [/export/, 5],
  [/^DELETE/, 3],
  [/^PUT|^POST .*\/:/, 2],
]

/**
 * 'DELETE /monitor/cache/names' gives 7 and 'POST /mes/wo/:id/split' gives 2. 'POST /mes/wo'
 * matches no pattern, but its permission ends in ':add', so it gives 1. Whatever is left gives 0.
 */
function operTypeOf({ call, method, path, perms }: Served): number {
  // The patterns see only method and path, so this case is tested first: a role's PUT that carries
  // menuIds counts as 4, like the other grants, and not as a plain change.
  if (method === 'PUT' && path.startsWith('/system/role') && call.body.menuIds) return 4
  const [, type] = OPER_TYPES.find(([pattern]) => pattern.test(`${method} ${path}`)) ?? []
  return type ?? (perms.some((perm) => perm.endsWith(':add')) ? 1 : 0)
}

/** The page whose permission the route asks for. */
function titleOf({ call: { db }, module, perms }: Served): string {
  const menu = db(menus).rows.find((each) => perms.includes(each.perms))
  // A permission may belong to a button, type 'F', whose parent is then the page. Without a
  // matching menu the module's top menu gives the title, and failing that the module's name.
  const page = menu?.type === 'F' ? db(menus).find(menu.parentId) : menu
  return (page ?? db(menus).rows.find(({ path }) => path === `/${module}`))?.name ?? module
}

function logOperation(served: Served): void {
  const { call, module, method, path, costMs, answer, error } = served
  const { db, request, params, body, query } = call
  // The body wins if it has content, else the query; with neither, nothing was sent. An upload is
  // recognized first, because Object.keys would list an index for every byte of it.
  const sent = [body, query].find((fields) => Buffer.isBuffer(fields) || Object.keys(fields).length)
  // The url gets the real values in place of the marks, so ':id' becomes '12', but a parameter
  // with a secret name keeps its mark. Files and answers equal to the reply object leave the
  // result empty.
  db(operLogs).insert({
    title: titleOf(served),
    operType: operTypeOf(served),
    operator: call.user.username,
    requestMethod: method,
    url: `/api${path.replace(/:(\w+)/g, (mark, name: string) => (isSecret(name) ? mark : (params[name] ?? mark)))}`,
    method: `${module}: ${method} ${path}`,
    ip: request.ip,
    location: placeOf(request.ip),
    status: error ? 0 : 1,
    costTime: costMs,
    operTime: now(),
    params: withoutSecrets(sent),
    result: answer instanceof FileAnswer || answer === call.reply ? '' : withoutSecrets(answer),
    errorMsg: error?.message ?? '',
  })
}

function logSignIn({ call: { db, request, body }, answer, error }: Served): void {
  const session = db(sessions).get((answer as { token?: string } | undefined)?.token ?? '')
  // After a successful sign-in the token in the answer leads to the user. After a failed one only
  // the typed name is known, cut to 64 characters; without any name no row is written.
  const username = db(users).find(session?.userId)?.username ?? String(body.username ?? '').slice(0, 64)
  if (!username) return
  db(loginLogs).insert({
    username,
    ...describeClient(request.ip, request.headers['user-agent']),
    status: error ? 0 : 1,
    msg: error?.message ?? '登录成功',
    loginTime: now(),
  })
}

const clean = <T extends Row>(log: Table<T>) => log.remove(log.rows.map(({ id }) => id))

export default defineModule({
  name: 'monitor',
  menus: {
    '/monitor': [
      {
        id: 2002,
        name: ['操作日志', 'Operation Log'],
        path: 'operlog',
        component: 'monitor/operlog/index',
        icon: 'FileSearchOutlined',
        perms: 'monitor:operlog:list',
        buttons: { 'monitor:operlog:remove': ['删除操作日志', 'Delete operation logs'] },
      },
      {
        id: 2003,
        name: ['登录日志', 'Login Log'],
        path: 'loginlog',
        component: 'monitor/loginlog/index',
        icon: 'HistoryOutlined',
        perms: 'monitor:loginlog:list',
        buttons: { 'monitor:loginlog:remove': ['删除登录日志', 'Delete login logs'] },
      },
    ],
  },

  listeners: [
    requestServed.listen((_by, served) => {
      // Sign-ins must be tested first, since UNLOGGED also covers everything under /auth.
      if (SIGN_INS.includes(served.path)) logSignIn(served)
      else if (served.method !== 'GET' && !served.isOpen && !UNLOGGED.test(served.path)) logOperation(served)
    }),
  ],

  routes({ db, del, resource }) {
    resource('/monitor/operlog', operLogs, {
      perms: 'monitor:operlog',
      only: ['list', 'get', 'remove'],
      search: ['title', 'operator'],
      date: 'operTime',
    })
    resource('/monitor/loginlog', loginLogs, {
      perms: 'monitor:loginlog',
      only: ['list', 'remove'],
      search: ['username', 'ip', 'location'],
      date: 'loginTime',
    })
    // The request is logged after it is served, so the emptied log begins with the record of who
    // emptied it.
    del('/monitor/operlog/clean', () => clean(db(operLogs)), { perm: 'monitor:operlog:remove' })
    del('/monitor/loginlog/clean', () => clean(db(loginLogs)), { perm: 'monitor:loginlog:remove' })
  },
})

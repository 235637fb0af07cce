/*
 * Follows approval requests through the client: handling, passing on, withdrawing, ending, and
 * designing a process from scratch. Requests are mostly started directly in the workflow engine,
 * and colleagues decide there through approveAs, so the browser is needed only for the person
 * under test. The engine and the pages share one database, which lets a test change a request
 * while a page still shows its old state. The outcome is then read from the page, from the status
 * of the instance and from its last record.
 */
import { users } from '../demo-server/access.ts'
import { approve, instances, openTasks, type Instance } from '../demo-server/modules/workflow/engine.ts'
import { startRequest } from '../demo-server/modules/workflow/start.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures'
import { button, chooseSeveral, confirm, dialog, firstRow, pickIn, press, rowButtons } from './steps.ts'

const userOf = (db: Database, username: string) => db(users).rows.find((user) => user.username === username)!

/** Lets a colleague handle the task that waits for them. */
function approveAs(db: Database, instance: Instance, username: string, comment = '') {
  // The person must have an open task in this instance at the time of the call, so approvals have
  // to come in the order of the process.
  const user = userOf(db, username)
  approve(
    db,
    openTasks(db, instance).find(({ userId }) => userId === user.id)!,
    user,
    comment,
  )
}

/** A request of a colleague that waits for the warehouse, where any of two keepers may decide. */
function sampleRequest(db: Database, sample: string): Instance {
  const form = { sample, qty: 1, purpose: '内部测试' }
  // The request starts with a first approver, who agrees at once so that it moves on to the
  // warehouse. The comment contains markup on purpose: the page has to show it as plain text.
  const instance = startRequest(db, 'sample_use', userOf(db, 'sales').id, form)
  approveAs(db, instance, 'chenyue', '<b onclick="alert(1)">同意</b>')
  return instance
}

test('approves a request from the to-do list and finds it among those handled', async ({ page, demo }) => {
  const { db } = demo.server
  const { id } = sampleRequest(db, '温控面板 P1')
  await demo.signIn(page, 'warehouse')
  await page.goto('/workflow/todo')
  const row = page.getByRole('row', { name: '样品领用 仓库发放 林晓彤' }).first()
  await press(row, '审批')
  // The address carries both the task and the request, so the page can be opened directly from a
  // link.
  await expect(page).toHaveURL(new RegExp(`taskId=\\d+&instanceId=${id}`))
  await expect(page.getByText('温控面板 P1')).toBeVisible()
  // The tags are visible as characters, which means that the browser did not treat them as an
  // element.
  await expect(page.getByText('<b onclick="alert(1)">同意</b>')).toBeVisible()

  await button(page, '拒绝').click()
  // A reason for refusing is typed and then abandoned. Closing a dialog that has text in it asks
  // first, which confirm answers. The dialog for agreeing must then start empty, or the reason
  // would end up in the approval.
  await dialog(page).getByRole('textbox').fill('没有库存')
  await page.keyboard.press('Escape')
  await confirm(page)
  await button(page, '同意').click()
  await expect(dialog(page).getByRole('textbox')).toHaveValue('')
  await dialog(page).getByRole('textbox').fill('已发放')
  await button(dialog(page), '同意').click()
  await expect(page.getByText('已同意')).toBeVisible()
  await expect(page.getByText('已发放')).toBeVisible()
  // Once the task is handled it can no longer be decided on.
  await expect(button(page, '同意')).toHaveCount(0)
  // Going back has to lead to the plain list, without the request in its address.
  await page.goBack()
  await expect(page).toHaveURL(/todo$/)

  await page.getByRole('link', { name: '我已审批' }).click()
  await expect(firstRow(page)).toContainText('样品领用')
})

test('learns that a colleague was faster, and sees what they decided', async ({ page, demo }) => {
  const { db } = demo.server
  const instance = sampleRequest(db, '网关 G2')
  await demo.signIn(page, 'warehouse')
  await page.goto(`/workflow/todo?instanceId=${instance.id}`)
  await button(page, '拒绝').click()
  // The order matters: the dialog is already open when the colleague decides, so the page still
  // takes the task for an open one and only the server can refuse the second decision.
  approveAs(db, instance, 'fangmin', '从样品柜取出')
  await dialog(page).getByRole('textbox').fill('没有库存')
  await button(dialog(page), '拒绝').click()
  await expect(page.getByText('该任务已由方敏处理')).toBeVisible()
  await expect(dialog(page)).toHaveCount(0)
  // After the refusal the page has caught up and shows the colleague's comment, without being
  // loaded again.
  await expect(page.getByText('从样品柜取出')).toBeVisible()
  await expect(button(page, '拒绝')).toHaveCount(0)
  // The colleague's approval counted and the late refusal did not: a refusal would have made the
  // status REJECTED. The process has a further step, so it is still running.
  expect(db(instances).get(instance.id).status).toBe('RUNNING')
})

test('hands a task on, and withdraws a request of their own', async ({ page, demo }) => {
  const { db } = demo.server
  // A request of this kind by this colleague waits for the warehouse user, who is the one signed
  // in.
  const request = startRequest(db, 'regular_employment', userOf(db, 'fangmin').id, {})
  await demo.signIn(page, 'warehouse')
  await page.goto(`/workflow/todo?instanceId=${request.id}`)
  await button(page, '转交').click()
  // Without a recipient the dialog stays open and asks for one.
  await button(dialog(page), '转交').click()
  await expect(dialog(page).getByText('选择转交人')).toBeVisible()
  await button(dialog(page), '选择').click()
  // The list of people is a second dialog on top of the first, so it is told apart by a text that
  // it contains.
  const picker = dialog(page).filter({ hasText: '本部门' })
  await expect(picker.getByRole('row', { name: '沈嘉禾' })).toBeVisible()
  await picker.getByRole('row', { name: '陆远' }).click()
  await button(picker, '确定').click()
  await dialog(page).getByRole('textbox').fill('我下周休假')
  await button(dialog(page), '转交').click()
  await expect(page.getByText('已转交')).toBeVisible()
  // The record joins the recipient and the typed reason in one comment.
  expect(db(instances).get(request.id).records.at(-1)!.comment).toBe('转交给陆远：我下周休假')
  // The open task now belongs to the recipient, while the request itself goes on.
  expect(openTasks(db, request)[0]!.userId).toBe(userOf(db, 'luyuan').id)

  // This one is started by the signed-in user, since withdrawing is up to the person who made the
  // request.
  const own = startRequest(db, 'regular_employment', userOf(db, 'warehouse').id, {})
  await page.goto(`/workflow/mine?chatKind=workflow&chatId=${own.id}`)
  await page.getByRole('button', { name: '撤回' }).click()
  await button(dialog(page), '撤回').click()
  await expect(page.getByText('已撤回', { exact: true })).toBeVisible()
  expect(db(instances).get(own.id).status).toBe('CANCELED')
})

test('an administrator ends a request with a reason', async ({ page, demo }) => {
  const { db } = demo.server
  const request = startRequest(db, 'regular_employment', userOf(db, 'planner').id, {})
  await demo.signIn(page, 'admin')
  await page.goto('/workflow/instance')
  await page.getByLabel('标题').fill('宋雨')
  await button(page, '查询').click()
  const row = page.getByRole('row', { name: '宋雨的转正申请' })
  await press(row, '终止')
  // Blanks alone do not count as a reason. The next attempt has blanks around the text, and they
  // are gone in the stored comment.
  await dialog(page).getByRole('textbox').fill('   ')
  await button(dialog(page), '终止').click()
  await expect(dialog(page).getByText('请填写终止原因')).toBeVisible()
  await dialog(page).getByRole('textbox').fill(' 重复提交 ')
  await button(dialog(page), '终止').click()
  // A request that has ended offers no button to end it, so the row must lose it without a reload.
  await expect(rowButtons(row, '终止')).toHaveCount(0)
  expect(db(instances).get(request.id).records.at(-1)).toMatchObject({
    action: 'TERMINATE',
    comment: '重复提交',
  })
})

test('a new process is designed, published and followed to its end', async ({ page, demo, browser }) => {
  // Three people open the client, each in a browser that has never seen it.
  test.slow()
  const { db } = demo.server
  // The place is the index of a plus button on the drawing. Each new node brings further buttons,
  // so the numbers below are right only in this order of calls.
  const addAt = async (place: number, kind: string) => {
    await page.getByRole('button', { name: '新增', exact: true }).nth(place).click()
    await page.locator('.kinds').getByText(kind).click()
  }
  // Works on the approver whose panel is open, and closes the panel again.
  const askRole = async (role: string) => {
    await page.getByLabel('指定角色').check()
    await chooseSeveral(page, '选择角色', role)
    await button(page, '确定').click()
  }

  await demo.signIn(page, 'admin')
  await page.goto('/workflow/model')
  await page.getByRole('button', { name: '新增流程' }).click()
  await page.getByLabel('流程名称').fill('外协加工')
  await page.getByLabel('流程标识').fill('outsourcing')
  await button(page, '保存').click()
  const row = page.getByRole('row', { name: '外协加工' })
  await expect(row).toContainText('未设计')
  await press(row, '设计')

  await page.getByText('表单设计').click()
  await page.getByRole('button', { name: '添加字段' }).click()
  await page.getByLabel('名称', { exact: true }).last().fill('金额')
  await page.getByLabel('标识', { exact: true }).fill('amount')
  await pickIn(page.getByLabel('类型', { exact: true }).last(), '数字')
  await page.getByLabel('必填').check()
  await page.getByText('流程设计').click()

  // The head first; expensive work then goes to the warehouse and to the general manager at once.
  const unsetApprover = page.getByRole('button', { name: '审批人 请设置审批人' })
  // The locator means whichever approver is still unset when it is used: here the one that a new
  // process starts with, and later the one that was left without members.
  await unsetApprover.click()
  await page.getByLabel('部门主管').check()
  await button(page, '确定').click()
  await addAt(1, '条件分支')
  await page.getByRole('button', { name: '条件1' }).click()
  await pickIn(page.getByLabel('字段', { exact: true }).last(), '金额')
  // The requests below are for exactly 1000 as well, so the equal value has to take this branch.
  await page.getByLabel('值', { exact: true }).fill('1000')
  await button(page, '确定').click()
  await addAt(2, '并行分支')
  await addAt(3, '审批人')
  await askRole('仓库管理员')
  await addAt(5, '审批人')
  // This approver is confirmed without any members, so that publishing is refused with a message
  // that names the node. Choosing the role then lets the same draft be published.
  await button(page, '确定').click()
  await button(page, '保存并发布').click()
  await expect(page.getByText('流程：「审批人」未选择成员')).toBeVisible()
  await unsetApprover.click()
  await askRole('总经理')
  await button(page, '保存并发布').click()
  await expect(page.getByText('发布成功，当前版本 v1')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
  // The list showed 未设计 before and now shows the published version.
  await expect(row).toContainText('v1')

  // A page taken from the browser gets a context of its own, with separate storage, so several
  // people can be signed in side by side.
  const openAs = async (username: string, path: string) => {
    const own = await browser.newPage()
    await demo.signIn(own, username)
    await own.goto(path)
    return own
  }
  const initiator = await openAs('sales', '/workflow/start')
  const submit = async () => {
    await initiator.getByRole('button', { name: '外协加工' }).click()
    await initiator.getByLabel('金额').fill('1000')
    await button(initiator, '提交审批').click()
    await expect(initiator.getByText('已提交，可在「我的申请」中查看审批进度').last()).toBeVisible()
    // Returns the stored row itself, so its status can be read later and shows what has happened
    // since.
    return db(instances).rows.at(-1)!
  }

  // The first request is refused by the head in the browser, before it gets to the two parallel
  // approvers.
  const refused = await submit()
  const head = await openAs('chenyue', '/workflow/todo')
  await press(head.getByRole('row', { name: '外协加工' }), '审批')
  await button(head, '拒绝').click()
  await dialog(head).getByRole('textbox').fill('请附报价单')
  await button(dialog(head), '拒绝').click()
  await expect(head.getByText('请附报价单')).toBeVisible()
  await head.close()

  // The second request goes through all three approvals. After the head and the warehouse it must
  // still be RUNNING, since both parallel branches have to finish, and only the last approval
  // completes it. The check therefore stands before that approval.
  const second = await submit()
  approveAs(db, second, 'chenyue')
  approveAs(db, second, 'warehouse')
  expect([refused.status, second.status]).toEqual(['REJECTED', 'RUNNING'])
  approveAs(db, second, 'luyuan')

  await initiator.getByRole('link', { name: '我的申请' }).click()
  const rows = initiator.getByRole('row', { name: '外协加工' })
  // The newest request comes first: the second one was approved, and the one below it was refused.
  await expect(rows.nth(0)).toContainText('已通过')
  await expect(rows.nth(1)).toContainText('已拒绝')
})

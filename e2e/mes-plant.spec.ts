/*
 * Follows plant equipment through its life in the browser: a machine from its work centre to its
 * repair and stops, and a fixture from registration to scrapping. The steps of the first test
 * share one page and build on each other, as the machine needs the work centre and the automatic
 * stop comes from the repair, so none can run alone.
 */
import { expect, test } from './fixtures'
import {
  button,
  choose,
  chooseSeveral,
  confirm,
  finish,
  input,
  openTab,
  options,
  press,
  row,
} from './steps.ts'

test('a new machine breaks down, is repaired, and its stops show in the OEE', async ({ page, demo }) => {
  await demo.signIn(page, 'dengjun')

  await test.step('the work centre works on Saturdays too', async () => {
    await page.goto('/mes/work-center')
    await button(page, '新增工作中心').click()
    await input(page, '编码').fill('COAT')
    await input(page, '名称').fill('三防涂覆线')
    await button(page, '采用').click()
    // The adopted rate may arrive after the click, so this waits until the field no longer holds
    // zero.
    await expect(input(page, '人工费率')).not.toHaveValue('0')
    await input(page, '每日工时').fill('7.5')
    await input(page, '资源数').fill('3')
    await page.getByRole('checkbox', { name: '周六' }).check()
    // 7.5 hours a day on 3 resources give 22.5 hours.
    await expect(page.getByText('产能为 22.5 小时')).toBeVisible()
    await finish(page)
    await expect(row(page, 'COAT')).toContainText('周五、周六')
  })

  await test.step('the machine has never been maintained', async () => {
    await page.goto('/mes/equipment')
    await button(page, '新增设备').click()
    await input(page, '设备编码').fill('COAT-01')
    await input(page, '设备名称').fill('选择性涂覆机')
    await choose(page, '工作中心', 'COAT')
    await input(page, '保养周期').fill('30')
    await finish(page)
    // With a cycle of 30 days but no earlier maintenance to count from, the machine is due today.
    await expect(row(page, 'COAT-01')).toContainText('今天到期')
  })

  await test.step('the repair is raised from its row, started and finished', async () => {
    await press(row(page, 'COAT-01'), '维修保养')
    await input(page, '故障现象').fill('喷头堵塞')
    await finish(page)
    // Coming from the machine's row, the list leaves out the orders of other machines.
    await expect(row(page, 'SMT-01')).toHaveCount(0)
    await press(row(page, '喷头堵塞'), '开始')
    await confirm(page)
    await press(row(page, '喷头堵塞'), '完成')
    // A repair cannot be finished without a result, so this first save is refused and the form
    // stays open.
    await button(page, '保存').click()
    await expect(page.getByText('请填写处理结果')).toBeVisible()
    await input(page, '处理结果').fill('更换喷头')
    await input(page, '费用').fill('320')
    await finish(page)
    await expect(row(page, '喷头堵塞')).toContainText('费用 ¥320.00')
  })

  await test.step('a stop by hand counts, and only that one can be changed', async () => {
    await page.goto('/mes/oee')
    await openTab(page, '停机记录')
    await expect(row(page, '喷头堵塞')).toContainText('自动记录')
    await button(page, '登记停机').click()
    await choose(page, '设备', 'AIR-01')
    // Saved with the times that the form proposes, which make the one hour seen below.
    await finish(page)
    await press(row(page, 'AIR-01'), '编辑')
    await input(page, '说明').fill('跳闸')
    await finish(page)
    await expect(row(page, '跳闸')).toContainText('1 h')

    await openTab(page, '设备综合效率')
    await button(page, /^AIR-01/).click()
    await expect(page.getByRole('region', { name: 'AIR-01' })).toContainText('设备故障')
    await button(page, '返回').click()
    await openTab(page, '停机记录')
    await press(row(page, '跳闸'), '删除')
    await confirm(page)
    await expect(row(page, '跳闸')).toHaveCount(0)
  })
})

test('a fixture is registered, issued, returned, repaired and scrapped', async ({ page, demo }) => {
  await demo.signIn(page, 'dengjun')
  await page.goto('/mes/mold')
  await button(page, '新增工装').click()
  await input(page, '编码').fill('FX-009')
  await input(page, '名称').fill('点胶治具')
  await input(page, '设计寿命').fill('1000')
  await input(page, '已用模次').fill('333')
  await finish(page)
  // 333 of 1000 uses are 33.3%.
  await expect(row(page, 'FX-009')).toContainText('33.3%')

  await press(row(page, 'FX-009'), '领用')
  await input(page, '生产工单').click()
  // Any work order will do here, so the first one offered is taken.
  await options(page).first().click()
  await choose(page, '安装设备', 'ASM-01')
  await finish(page, '确定')
  await expect(row(page, 'FX-009')).toContainText('· 自动锁螺丝机')

  await press(row(page, 'FX-009'), '查看')
  const detail = page.getByRole('region', { name: 'FX-009' })
  await button(detail, '归还').click()
  await input(page, '存放位置').fill('工装架 B-01')
  await finish(page, '确定')
  await button(detail, '编辑').click()
  await chooseSeveral(page, '适用产品', '楼宇物联网关')
  await finish(page)
  await expect(detail).toContainText('工装架 B-01')
  await expect(detail).toContainText('楼宇物联网关')
  // The order counts: the fixture must be back from its issue before it goes to repair, and
  // scrapping comes last because it ends editing.
  for (const name of ['送修', '修复', '报废']) {
    await button(detail, name).click()
    await finish(page, '确定')
  }
  // The five entries are the issue, the return and the three steps of the loop. Registering and
  // editing add none under this user's name.
  await expect(detail.getByRole('row').filter({ hasText: '邓军' })).toHaveCount(5)
  await expect(button(detail, '编辑')).toHaveCount(0)
  await button(detail, '删除').click()
  await confirm(page)
  await expect(row(page, 'FX-009')).toHaveCount(0)
})

/*
 * Drives the attendance pages in a browser against a demo server whose database the tests read and
 * write directly. Rules are set up through HR's pages, punches are made on the employee's page,
 * and the stored rows or later screens show what was kept. Time comes from two clocks, the
 * server's through `setClock` and the browser's through `page.clock`, and they may disagree on
 * purpose. Location, camera, map tiles and the Android Wi-Fi bridge are replaced inside the page,
 * so those replacements must be installed before the page that uses them loads.
 */
import type { Locator, Page } from '@playwright/test'
import { day, periodOf, setClock } from '../demo-server/clock.ts'
import { clockRules } from '../demo-server/modules/hr/clockRules.ts'
import { corrections } from '../demo-server/modules/hr/corrections.ts'
import { facePhotos } from '../demo-server/modules/hr/facePhotos.ts'
import { datesBetween, monthAttendance, scheduleOf } from '../demo-server/modules/hr/schedule.ts'
import { punchLogs } from '../demo-server/modules/hr/timeBook.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { configure } from '../demo-server/settings.ts'
import { expect, test } from './fixtures.ts'
import { button, chooseSeveral, finish, openTab, press } from './steps.ts'

const SALESPERSON = 3
const HR_OFFICER = 21
/**
 * The picker prints these coordinates with six decimals and the rule editor shows the accuracy as
 * 15 metres, so changing a number here means changing the expected texts too.
 */
const OFFICE = { latitude: 31.2304, longitude: 121.4737, accuracy: 15 }
/**
 * One image serves as map tile, enrolled face photo and correction attachment.
 */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mPMPP2/HgAGGQK0pGMKFgAAAABJRU5ErkJggg==',
  'base64',
)

/**
 * Opens a new rule, names it, turns the location limit on and adds one site. It returns the map
 * picker still open, with the unsaved rule form beneath it, so the caller has to accept a position
 * and then save the form.
 */
async function startRule(page: Page, name: string, siteName: string): Promise<Locator> {
  await page.goto('/hr/attendance')
  await openTab(page, '打卡规则')
  await button(page, '新增规则').click()
  await page.getByLabel('规则名称').fill(name)
  await page.getByRole('switch', { name: '限制打卡地点' }).click()
  await button(page, '添加办公地点').click()
  await page.getByLabel('地点名称').fill(siteName)
  await button(page, '地图选点').click()
  return page.getByRole('dialog', { name: '地图选点' })
}

/**
 * Runs inside the page as an init script, so it is sent there as source text and can't use
 * anything from this module. Repainting every 100 ms matters because a canvas stream yields a
 * frame when the canvas is painted; without it the photo step could wait for a picture that never
 * comes.
 */
function showCamera() {
  const canvas = document.createElement('canvas')
  setInterval(() => canvas.getContext('2d')!.fillRect(0, 0, 300, 150), 100)
  navigator.mediaDevices.getUserMedia = async () => canvas.captureStream()
}

/** Plays the Android app, which answers each Wi-Fi reading with what `read` gives: an address, or a failure's code. */
async function playApp(page: Page, read: () => { bssid: string } | string) {
  // The page sees `readWifi` as an asynchronous function that calls back into the test process, so
  // `read` can return something different on each call as the test goes on.
  await page.exposeFunction('readWifi', read)
  await page.addInitScript(() => {
    // The test's side keeps `port1` and the page is given `port2`, which makes the answers below
    // travel the same way as messages from a native host.
    const { port1, port2 } = new MessageChannel()
    const say = port1.postMessage.bind(port1)
    port1.onmessage = async ({ data }: MessageEvent<string>) => {
      // Commands have three parts split by colons. A read numbered 7 is answered with
      // `tavora:wifi-result:7:` and the JSON, or `tavora:wifi-error:7:` and the code, so the page
      // can match each answer to its request.
      const [, command, number] = data.split(':')
      if (command === 'wifi-info') say('tavora:wifi-ready:1')
      if (command !== 'wifi-read') return
      const answer = await (window as unknown as { readWifi: typeof read }).readWifi()
      if (typeof answer === 'string') return say(`tavora:wifi-error:${number}:${answer}`)
      const reading = { ...answer, ssid: 'Office', capturedAt: Date.now() }
      say(`tavora:wifi-result:${number}:${JSON.stringify(reading)}`)
    }
    // The port is handed over on `load`, when the document's own deferred scripts have run; a
    // message sent earlier could arrive before anyone listens. Each full page load runs this again
    // with a new channel.
    addEventListener('load', () =>
      dispatchEvent(new MessageEvent('message', { data: 'tavora:system-bars', ports: [port2] })),
    )
  })
}

test('a late punch at the office is corrected, and its log still says late', async ({
  page,
  browser,
  demo,
}) => {
  const { db } = demo.server
  // Takes the first working day from today to 14 days on, so the test gives the same result when
  // run on a weekend or holiday.
  const { date } = datesBetween(day(), day(14))
    .map(scheduleOf(db, SALESPERSON))
    .find(({ workingDay }) => workingDay)!
  // Server and HR browser are put at the same instant, 09:25 at UTC+8. Later checks accept 09:20
  // to 09:29, which leaves room for the minutes the test itself takes.
  setClock(`${date} 09:25:00`)
  await page.clock.setSystemTime(`${date}T09:25:00+08:00`)
  // Counted before the punch, as the baseline: once the correction is approved, the month's
  // summary must show this number again.
  const { lateCount } = monthAttendance(db, SALESPERSON, periodOf(date))
  configure(db, { mapWebKey: 'a'.repeat(32) })
  db(facePhotos).insert({ id: SALESPERSON, data: PICTURE, type: 'image/png' })

  await test.step('HR sets a site and a face rule', async () => {
    // Answers tile requests locally; it has to be in place before the picker opens and asks for
    // its first tiles.
    await page.route('**/wmts?*', (route) => route.fulfill({ body: PICTURE, contentType: 'image/png' }))
    await page.context().grantPermissions(['geolocation'])
    await page.context().setGeolocation(OFFICE)
    await demo.signIn(page, 'hr')
    const picker = await startRule(page, '上海办事处', '人民广场')
    await expect(picker.getByText('31.230400, 121.473700')).toBeVisible()
    await expect(picker.locator('.leaflet-tile-loaded').first()).toBeVisible()
    const map = picker.getByRole('region', { name: '办公地点地图' })
    const { width, height } = (await map.boundingBox())!
    // The map opens centred on the current position, so a click 40 pixels right of the centre
    // moves the longitude from 121.4737 to 121.474… and leaves the latitude at 31.230….
    await map.click({ position: { x: width / 2 + 40, y: height / 2 } })
    await expect(picker.getByText(/31\.230\d+, 121\.474\d+/)).toBeVisible()
    await button(picker, '使用此位置').click()
    await chooseSeveral(page, '适用员工', '林晓彤')
    await page.getByRole('switch', { name: '打卡时比对人脸' }).click()
    await expect(page.getByText(/演示替身/)).toBeVisible()
    await finish(page)

    // After a reload the form can only show what the server stored.
    await page.reload()
    await openTab(page, '打卡规则')
    await press(page.getByRole('row', { name: /上海办事处.*已指定 1 人/ }), '编辑')
    const editor = page.getByRole('dialog', { name: '编辑规则' })
    await expect(editor.getByText('林晓彤').first()).toBeVisible()
    // Replaces the point clicked on the map with exactly `OFFICE`. The distance expected on the
    // phone is measured from there, so leaving this out would change the 1067 metres.
    await button(editor, '使用当前位置').click()
    await expect(editor.getByText('定位误差约 15 米')).toBeVisible()
    await button(editor, '保存').click()
    await expect(editor).toBeHidden()
  })

  // A separate context gives the employee her own session beside HR's. Latitude 31.24 lies 0.0096
  // degrees north of the office, and at about 111.2 km a degree that is the 1067 metres she is
  // told.
  const device = await browser.newContext({
    baseURL: demo.url,
    viewport: { width: 360, height: 740 },
    isMobile: true,
    hasTouch: true,
    timezoneId: 'America/New_York',
    permissions: ['geolocation'],
    geolocation: { ...OFFICE, latitude: 31.24 },
  })
  const phone = await device.newPage()

  await test.step('she is refused outside and punches late inside, whatever her phone’s clock says', async () => {
    // 03:00 at UTC−5 is 16:00 at UTC+8, over six hours ahead of the server's 09:25. The timer must
    // still read 09:2…, which proves that the page follows the server's time and zone and not the
    // device's.
    await phone.clock.setSystemTime(`${date}T03:00:00-05:00`)
    await phone.addInitScript(showCamera)
    await demo.signIn(phone, 'sales')
    await phone.goto('/hr/self')
    await expect(phone.getByText('不在打卡范围内，距人民广场 1067 米')).toBeVisible()
    await expect(phone.getByRole('timer')).toHaveText(/^09:2/)
    await expect(button(phone, /^上班打卡/)).toBeDisabled()

    // Moving the device doesn't by itself lift the refusal in this flow; the position is taken
    // again by pressing the button.
    await device.setGeolocation(OFFICE)
    await button(phone, '重新检测').click()
    await button(phone, /^上班打卡/).click()
    await button(phone.getByRole('dialog'), '拍照并继续').click()
    const question = phone.getByRole('dialog', { name: '本次上班将记为迟到' })
    await button(question, '确认打卡').click()
    await expect(phone.getByText(/上班打卡成功 09:2/)).toBeVisible()
    await expect(button(phone, /^下班打卡/)).toBeEnabled()
  })

  await test.step('she asks for a correction with a photo, which is approved', async () => {
    await button(phone, '考勤日历').click()
    await phone.getByRole('button', { name: `${date} 申请补卡` }).click()
    const form = phone.getByRole('dialog', { name: '申请补卡' })
    // `check` and `uncheck` set a state instead of toggling it, so these lines hold whichever
    // boxes the form ticks at first.
    await form.getByLabel('修正下班时间').uncheck()
    await form.getByLabel('修正上班时间').check()
    await form.getByRole('textbox', { name: '上班' }).click()
    // Picks just the hour. The calendar later shows 08:2…, so the minutes stay those of the punch.
    await phone.locator('[data-type=hour] [data-value="8"]').click()
    await button(phone, '确定').click()
    await form.getByLabel('补卡原因').fill('先到客户处取样品')
    await form
      .locator('input[type=file]')
      .setInputFiles({ name: '访客单.png', mimeType: 'image/png', buffer: PICTURE })
    await button(form, '提交申请').click()
    // Waiting for the detail dialog also ensures that the request is stored before its row is
    // taken as the last one below.
    await expect(phone.getByRole('dialog', { name: '补卡申请详情' }).getByText('访客单.png')).toBeVisible()
    // Approval is carried out on the server directly, without opening an approver's pages.
    approveFully(db, db(corrections).rows.at(-1)!)
  })

  await test.step('calendar and summary are normal, the punch log is not', async () => {
    await phone.goto('/hr/self')
    await button(phone, '考勤日历').click()
    await expect(phone.locator('[aria-current=date]')).toContainText('08:2')
    await expect(phone.locator('[aria-current=date]')).not.toContainText('迟到')

    await openTab(page, '月度汇总')
    const row = page.getByRole('row', { name: /林晓彤/ })
    await expect(row).toBeVisible()
    // Finds the column by its heading, so adding or moving columns doesn't break the check.
    // `allInnerTexts` doesn't wait, which is why the row is awaited first.
    const lateColumn = (await page.getByRole('columnheader').allInnerTexts()).indexOf('迟到')
    // With a baseline of 2 the pattern is `^2$`; with 0 it becomes `^0?$`, which accepts an empty
    // cell as well as a zero.
    await expect(row.getByRole('cell').nth(lateColumn)).toHaveText(new RegExp(`^${lateCount || '0?'}$`))

    await openTab(page, '考勤记录')
    await button(page, '查询').click()
    await button(row.filter({ hasText: '08:2' }).filter({ hasText: date }), '打卡流水').click()
    // The correction changes the day's result but not the evidence: the log keeps the real punch,
    // some 25 minutes late, with her confirmation, the matched site and the face result.
    await expect(
      page.getByRole('row', { name: /迟到 2\d 分钟.*员工已确认.*人民广场.*比对通过/ }),
    ).toBeVisible()
  })
  await device.close()
})

test('without a map or a position, an office is typed in, and an access point is added', async ({
  page,
  demo,
}) => {
  // Code 1 is the standard "permission denied", so the picker gets a refusal and no position. No
  // map key is set in this test either, which leaves typed coordinates as the way in.
  await page.addInitScript(() => {
    navigator.geolocation.getCurrentPosition = (_, refuse) => refuse!({ code: 1 } as GeolocationPositionError)
  })
  await demo.signIn(page, 'hr')
  const picker = await startRule(page, '仓库', '东仓')
  await expect(picker.getByText('尚未配置国内地图')).toBeVisible()
  await expect(picker.getByText(/未获定位权限/)).toBeVisible()
  await expect(button(picker, '使用此位置')).toBeDisabled()
  // A latitude without a longitude must be refused, not completed with some default.
  await picker.getByLabel('纬度').fill('31.5')
  await button(picker, '应用坐标').click()
  await expect(picker.getByText('请填写有效的经纬度和允许半径')).toBeVisible()
  await picker.getByLabel('经度').fill('120.25')
  await button(picker, '应用坐标').click()
  // The radius is filled after the coordinates were applied, and the stored rule must still hold
  // 80.
  await picker.getByLabel('允许半径').fill('80')
  await button(picker, '使用此位置').click()

  await button(page, '添加办公热点').click()
  await page.getByLabel('热点名称').fill('收货口')
  // Hyphens are refused, whereas the later entry with colons, capitals and a trailing space is
  // accepted and stored trimmed in lower case.
  await page.getByLabel('热点地址').fill('AA-BB-CC-DD-EE-FF')
  await button(page, '保存').click()
  await expect(page.getByText(/请填写有效的办公热点 BSSID/)).toBeInViewport()
  await button(page, '如何查看 BSSID').click()
  await expect(page.getByText('netsh wlan show interfaces')).toBeVisible()
  const help = page.getByRole('dialog', { name: '如何查看 BSSID' })
  await button(help, '关闭').click()
  await expect(help).toBeHidden()
  await page.getByLabel('热点地址').fill('AA:BB:CC:DD:EE:FF ')
  await button(page, '保存').click()

  const row = page.getByRole('row', { name: /仓库/ })
  await expect(row).toBeVisible()
  // The row on screen is awaited first, so the rule is already stored when the table is read here.
  expect(demo.server.db(clockRules).rows.at(-1)).toMatchObject({
    sites: [{ name: '东仓', latitude: 31.5, longitude: 120.25, radiusMeters: 80 }],
    wifiAccessPoints: [{ name: '收货口', bssid: 'aa:bb:cc:dd:ee:ff' }],
  })
  await press(row, '删除')
  await button(page.getByRole('dialog'), '删除').click()
  await expect(row).toBeHidden()
})

test('a map whose tiles fail is tried again, and its marker is dragged', async ({ page, demo }) => {
  configure(demo.server.db, { mapWebKey: 'a'.repeat(32) })
  // Read anew for each tile request, so flipping it repairs the map without registering another
  // route.
  let isDown = true
  await page.route('**/wmts?*', (route) =>
    isDown ? route.abort() : route.fulfill({ body: PICTURE, contentType: 'image/png' }),
  )
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation(OFFICE)
  await demo.signIn(page, 'hr')
  const picker = await startRule(page, '上海办事处', '人民广场')
  await expect(picker.getByText('部分地图图像加载失败')).toBeVisible()
  isDown = false
  await button(picker, '重试地图').click()
  await expect(picker.locator('.leaflet-tile-loaded').first()).toBeVisible()
  await expect(picker.getByText('部分地图图像加载失败')).toBeHidden()

  const marker = picker.getByTitle('办公地点标记，可拖动')
  // Hovering scrolls the marker into view and puts the pointer on it, so its box is measured
  // afterwards. The move runs in five steps because a drag needs intermediate mouse moves to be
  // recognised.
  await marker.hover()
  const { x, y } = (await marker.boundingBox())!
  await page.mouse.down()
  await page.mouse.move(x + 115, y + 79, { steps: 5 })
  await page.mouse.up()
  // Right and down on the map mean a larger longitude and a smaller latitude than the office's
  // 121.4737 and 31.2304.
  const southEast = /31\.229\d+, 121\.474\d+/
  await expect(picker.getByText(southEast)).toBeVisible()
  await button(picker, '使用此位置').click()
  await expect(page.getByRole('dialog', { name: '新增规则' }).getByText(southEast)).toBeVisible()
})

test('in the app HR reads the office Wi-Fi into a rule, and punches over it alone', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const { date } = datesBetween(day(), day(14))
    .map(scheduleOf(db, HR_OFFICER))
    .find(({ workingDay }) => workingDay)!
  setClock(`${date} 08:30:00`)
  // Written in capitals on purpose: the form shows it in lower case, and the later punch must
  // match all the same.
  const office = { bssid: 'A4:5E:60:00:00:02' }
  // What the next reading returns; a string stands for a failure code. The test changes it between
  // steps, as if the phone had moved to another network.
  let network: typeof office | string = office
  let readings = 0
  await playApp(page, () => {
    readings += 1
    return network
  })
  await page.setViewportSize({ width: 360, height: 740 })
  await demo.signIn(page, 'hr')
  await page.goto('/hr/attendance')
  await openTab(page, '打卡规则')
  await page.getByRole('button', { name: '编辑' }).first().click()
  await page.getByRole('switch', { name: '限制办公 Wi-Fi' }).click()
  await button(page, '添加办公热点').click()
  await page.getByLabel('热点名称').fill('前台')
  await button(page, '读取当前 Wi-Fi').click()
  await expect(page.getByLabel('热点地址')).toHaveValue('a4:5e:60:00:00:02')
  await button(page, '保存').click()
  await expect(page.getByRole('dialog')).toBeHidden()

  network = 'permission'
  await page.goto('/hr/self')
  await expect(page.getByText(/需要精确位置权限/)).toBeVisible()
  // Leaving and returning within the app must fetch the clock context again but reuse the Wi-Fi
  // failure, so the count of readings may not grow until the user asks for a new check.
  const asked = readings
  await button(page, '工作台').click()
  await expect(page.getByRole('timer')).toBeHidden()
  // The wait starts before the click, since a quick response could otherwise be over before anyone
  // waits for it.
  const refreshed = page.waitForResponse('**/clock/context')
  await button(page.getByRole('navigation'), '打卡').click()
  await refreshed
  await expect(page.getByText(/需要精确位置权限/)).toBeVisible()
  expect(readings).toBe(asked)

  network = { bssid: 'a4:5e:60:00:00:04' }
  await button(page, '重新检测').click()
  await expect(page.getByText('未连接指定的办公 Wi-Fi')).toBeVisible()
  await expect(button(page, /^上班打卡/)).toBeDisabled()
  network = office
  await button(page, '重新检测').click()
  // A double click must leave one punch: matching an array also compares its length, so a second
  // log row would fail the last line.
  await button(page, /^上班打卡/).dblclick()
  await expect(button(page, /^下班打卡/)).toBeEnabled()
  expect(db(punchLogs).rows).toMatchObject([{ matchedWifi: '前台', deviceSource: 'ANDROID' }])
})

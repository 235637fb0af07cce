// The employee's punch clock. Readiness, precheck and punch judge the same request, each a step further.
import { randomUUID } from 'node:crypto'
import type {
  ClockContext,
  ClockPrecheck,
  ClockReadiness,
  DayPunches,
  PunchAnomaly,
  PunchLog,
  PunchRequest,
} from '../../../src/api/hr/clock.ts'
import type { FaceConfig } from '../../../src/api/hr/face.ts'
import { Refusal, type Text } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { defineState, type Database } from '../../state.ts'
import { ruleOf } from './clockRules.ts'
import { facePhotos } from './facePhotos.ts'
import { ownEmployee } from './ownEmployee.ts'
import { matchAccessPoint, matchSite } from './punchEvidence.ts'
import { bookPunch, currentWorkDay, deviationOf, minutesBetween, type WorkDay } from './schedule.ts'
import { isEmployedOn } from './staff.ts'

type PunchCall = Call<PunchRequest>

/**
 * Only reported, in the log and in the face settings; no similarity is held against it.
 */
const THRESHOLD = 0.5
const TOKEN_MINUTES = 5

/** No faces are compared here: every photo passes, and the model's name says so wherever it is shown. */
const faceModel = ({ say }: Call<unknown>) =>
  say('演示替身（不做真实比对，任何照片均通过）', 'demo stand-in (compares nothing; every photo passes)')

/** The newest token for each purpose, such as one employee's face at one punch. */
const tokens = defineState(() => new Map<string, { token: string; issuedAt: string }>())

/**
 * Builds the key a token is kept under, such as "3,LATE,CHECK_IN,2026-03-11". A token for one
 * anomaly, action or day therefore does not count for another. A field that is absent leaves its
 * place empty.
 */
const purposeOf = (
  { user }: Call<unknown>,
  what: string,
  { action, workDate }: { action?: string; workDate?: string },
) => [user.id, what, action, workDate].join()

function issueToken(db: Database, purpose: string): string {
  const token = randomUUID()
  // Replaces the earlier token for this purpose, so asking twice leaves only the second one valid.
  db(tokens).set(purpose, { token, issuedAt: now() })
  return token
}

/**
 * Checking does not use the token up: a punch refused for another reason can be sent again while
 * the token lasts. The test for an issued token comes first, or two undefined values would count
 * as a match.
 */
function isValidToken(db: Database, purpose: string, token: string | undefined): boolean {
  const issued = db(tokens).get(purpose)
  return (
    issued !== undefined && issued.token === token && minutesBetween(issued.issuedAt, now()) <= TOKEN_MINUTES
  )
}

function nextActionOf({ attendance, leaveCovered, checkInMissing }: WorkDay): ClockContext['nextAction'] {
  // Leave or a check-out ends the day whatever else is recorded, so this comes first.
  if (leaveCovered || attendance?.checkOut) return 'DONE'
  // A check-in that was missed counts as past: the employee goes on to CHECK_OUT and cannot make
  // it up here.
  return attendance?.checkIn || checkInMissing ? 'CHECK_OUT' : 'CHECK_IN'
}

/**
 * Gathers the facts that every step judges by, afresh at each call, so a rule or a day that
 * changed in between takes effect. The obstacle is returned and not thrown, because contextOf
 * shows it as a reason while checkConditions refuses with it.
 */
function standingOf(call: Call<unknown>) {
  const employee = ownEmployee(call)
  const today = currentWorkDay(call.db, employee.id)
  const rule = ruleOf(call.db, employee.id)
  let obstacle: Text | undefined
  if (!isEmployedOn(employee, today.date))
    obstacle = ['当前不在职，不能打卡', 'You are not employed on this day']
  else if (!today.workingDay && !rule.restDayAllowed)
    obstacle = ['休息日不能打卡', 'There is no clocking on rest days']
  return { employee, today, rule, obstacle }
}

function contextOf(call: Call<unknown>): ClockContext {
  const { employee, today, rule, obstacle } = standingOf(call)
  // The day's own date becomes workDate, and the client must send it back with the punch.
  const { date, workingDay, leaveCovered, shift, requiredStart, requiredEnd, attendance } = today
  return {
    workDate: date,
    serverTime: now(),
    allowed: !obstacle,
    reason: obstacle && call.say(...obstacle),
    nextAction: nextActionOf(today),
    workingDay,
    leaveCovered,
    shift,
    requiredStart,
    requiredEnd,
    attendance,
    checkInMissing: today.checkInMissing,
    checkOutMissing: today.checkOutMissing,
    faceEnrolled: Boolean(call.db(facePhotos).find(employee.id)),
    faceAvailable: true,
    policy: { ...rule, employeeIds: [] },
  }
}

/**
 * The part of the judgement that readiness, precheck and punch share. It goes from the standing of
 * the employee to the state of the day and then to the evidence, and returns the log fields that
 * the evidence yields.
 */
function checkConditions(call: PunchCall): Partial<PunchLog> {
  const { body } = call
  const { today, rule, obstacle } = standingOf(call)
  if (obstacle) throw new Refusal(...obstacle)
  // Catches a page that is out of date, such as one still offering CHECK_IN after the check-in was
  // booked on another device.
  if (body.workDate !== today.date || body.action !== nextActionOf(today)) {
    throw new Refusal('打卡状态已变化，请刷新后重试', 'Your attendance has changed. Refresh and try again.')
  }
  // The access point is judged first, so a punch that fails on both counts is refused for its
  // Wi-Fi.
  return { ...matchAccessPoint(rule, body), ...matchSite(rule, body) }
}

function checkFace(call: PunchCall): Partial<PunchLog> {
  const { db, body } = call
  // Without the demand for a face the log gets no face fields at all, rather than faceVerified set
  // to false.
  if (!standingOf(call).rule.faceRequired) return {}
  // The key uses the action and workDate of the punch, so the upload to verifyFace must have named
  // the same two.
  if (!isValidToken(db, purposeOf(call, 'face', body), body.faceToken)) {
    throw new Refusal('人脸比对已失效，请重新打卡', 'The face comparison is no longer valid. Clock again.')
  }
  return { faceVerified: true, faceSimilarity: 1, faceThreshold: THRESHOLD, faceModel: faceModel(call) }
}

function anomalyOf(call: PunchCall): { code: PunchAnomaly; minutes?: number; text: Text } | undefined {
  // A rest day has no late or early minutes, so it is settled before the times are compared.
  const { today } = standingOf(call)
  if (!today.workingDay) {
    return {
      code: 'REST_DAY',
      text: ['今天是休息日，加班需另行申请', 'Today is a rest day. Overtime needs its own request.'],
    }
  }
  // Measures the punch as if it were made now, giving only the side that is being clocked.
  const punch = call.body.action === 'CHECK_IN' ? { checkIn: now() } : { checkOut: now() }
  const { lateMinutes: late, earlyMinutes: early } = deviationOf(today, punch)
  // Zero minutes count as no anomaly, here and for leaving early.
  if (late)
    return { code: 'LATE', minutes: late, text: [`已迟到 ${late} 分钟`, `You are ${late} minutes late`] }
  if (!early) return undefined
  return {
    code: 'EARLY',
    minutes: early,
    text: [`距下班还有 ${early} 分钟`, `The shift ends in ${early} minutes`],
  }
}

/** A refusal is these requests' answer, not their failure. */
function verdictOf(call: PunchCall, checks: ((call: PunchCall) => unknown)[]): ClockReadiness {
  // Built outside the try, so that a refusal carries the context too. An error raised while
  // building it is not turned into a verdict.
  const context = contextOf(call)
  try {
    for (const check of checks) check(call)
    return { allowed: true, context }
  } catch (error) {
    // Anything but a Refusal is a real failure and must not be passed off as a verdict.
    if (!(error instanceof Refusal)) throw error
    return { allowed: false, message: call.say(...error.text), context }
  }
}

/**
 * Tells the client what the punch would meet. An anomaly does not forbid it: the answer stays
 * allowed, but carries a warning and a token that the punch must bring back with confirmed set.
 */
function precheck(call: PunchCall): ClockPrecheck {
  const verdict = verdictOf(call, [checkConditions, checkFace])
  // A refused verdict yields false here and leaves by the next line, so no confirmation token is
  // issued for it.
  const anomaly = verdict.allowed && anomalyOf(call)
  if (!anomaly) return { ...verdict, requiresConfirmation: false }
  return {
    ...verdict,
    message: call.say(...anomaly.text),
    anomalyCode: anomaly.code,
    requiresConfirmation: true,
    confirmationToken: issueToken(call.db, purposeOf(call, anomaly.code, call.body)),
  }
}

/**
 * Judges everything again instead of relying on the precheck, since time has passed. A precheck on
 * time followed by a late punch is refused for want of a confirmation. Minutes are not part of the
 * token's purpose: confirmed at 24 minutes late and sent at 25, the punch passes and is booked
 * with 25.
 */
function punch(call: PunchCall): DayPunches {
  const { db, body } = call
  const evidence = { ...checkConditions(call), ...checkFace(call) }
  const anomaly = anomalyOf(call)
  if (
    anomaly &&
    !(body.confirmed && isValidToken(db, purposeOf(call, anomaly.code, body), body.confirmationToken))
  ) {
    throw new Refusal('本次打卡需要重新确认，请再试一次', 'This punch needs a new confirmation. Clock again.')
  }
  // Confirmed means that an anomaly was accepted, so it stays false for an ordinary punch even if
  // the request sets it. A device source other than ANDROID is booked as WEB.
  return bookPunch(db, ownEmployee(call).id, body.workDate, {
    ...evidence,
    action: body.action,
    anomalyCode: anomaly?.code,
    anomalyMinutes: anomaly?.minutes,
    confirmed: Boolean(anomaly),
    deviceSource: body.deviceSource === 'ANDROID' ? 'ANDROID' : 'WEB',
  })
}

async function verifyFace(call: Call) {
  const { fields, files } = await call.upload()
  // Needs an enrolled photo and a photo with content; then the form's action and workDate decide
  // which punch the token serves.
  if (!contextOf(call).faceEnrolled) throw new Refusal('尚未登记人脸照片', 'No face photo is enrolled')
  if (!files[0]?.data.length) throw new Refusal('请拍摄照片', 'Take a photo')
  return { verificationToken: issueToken(call.db, purposeOf(call, 'face', fields)) }
}

export default defineModule({
  name: 'hr',

  routes({ get, post }) {
    const path = '/hr/self/clock'
    get(`${path}/context`, contextOf)
    // Leaves the face out, so the client can learn whether place and Wi-Fi will do before a photo
    // is taken.
    post(`${path}/readiness`, (call: PunchCall) => verdictOf(call, [checkConditions]))
    post(`${path}/face-verify`, verifyFace)
    post(`${path}/precheck`, precheck)
    post(path, punch)
    get<FaceConfig>(
      '/hr/attendance/face-config',
      (call) => ({ enabled: true, available: true, threshold: THRESHOLD, modelVersion: faceModel(call) }),
      { perm: 'hr:attendance:config' },
    )
  },
})

/*
 * Saves the forms and editors of a page through its own buttons and compares the server's records
 * before and after. A first press is refused by the route handler and only yields the request that
 * the form would send. That request is then sent to the server directly, which shows whether
 * saving without an edit changes anything. After that another field is stored in the same way, and
 * the form is saved with its edits. The flag for refusing and the list of sent requests are shared
 * between the route handler and the steps, so the steps must run one after another.
 */
import type { Locator, Page, Request, Route } from '@playwright/test'
import type { DemoServer } from '../../demo-server/server.ts'
import {
  changeableFields,
  FIELDS,
  formButtons,
  hasSaveButton,
  mistypeNumbers,
  type Field,
} from './editing.ts'
import { Explorer } from './explorer.ts'
import { changesSince, readStored, type Change } from './storedRows.ts'
import { dictCodes, namelessTexts, SHOWS_CODES } from './switchedOff.ts'

const QUESTION = '.ant-modal-confirm'
const DETAIL = /^(?:查看|详情|明细|查看详情)$/
const SAVE = /^\s*保\s?存/
/** Other buttons may open a dialog that needs more than an edit. */
const FOR_EXISTING = /(?:编辑|修改|editor)$/
const MAX_TYPED = 4
/** What the server changes by itself when a page's records are saved; where no field is named, they can't be saved as they were. */
const EXCEPTIONS: { file: string; field?: RegExp; reason: string }[] = [
  { file: 'wms/check/index', field: /bookQty$/, reason: 'a count is held against the stock of the moment' },
  { file: 'hr/attendance/index', field: /^earlier/, reason: 'a shift keeps what it was' },
  { file: 'pm/plan/index', field: /^plan/, reason: 'a task shows what its subtasks add up to' },
  {
    file: 'fin/budget/index',
    field: /^budgetYear$/,
    reason: 'only the budgets of one year can be asked for',
  },
  {
    file: 'system/menu/index',
    field: /^english$/,
    reason: 'a menu with another name needs another translation',
  },
  { file: 'system/im/index', reason: 'who is bound anew gets another binding' },
  { file: 'fin/opening/index', reason: 'a month has been closed since' },
]

/** The form shows what a colleague has stored, and waits for one more. */
const MAX_PRESSES = 3

interface Sent {
  request: Request
  body: unknown
}
/**
 * For a tick, the new value is made up and never entered, since the field is just clicked. It
 * can't be looked for in what was stored.
 */
interface Edit {
  kind: Field['kind']
  from: string
  to: string
}

/**
 * Opens every form and editor of what exists and saves it: first as it is, which must change nothing, then with an edit
 * while a colleague has stored another one, which must keep both and change nothing else.
 */
export class SaveWalker extends Explorer {
  /** The forms and editors that could be saved. */
  readonly tried: string[] = []
  private isRefusing = false
  private sent: Sent[] = []

  constructor(page: Page, server: DemoServer) {
    super(page, server)
    page.on('console', (message) => {
      const isAboutRequest = message.text().startsWith('Failed to load resource')
      if (message.type() === 'error' && !isAboutRequest) this.note(`console error: ${message.text()}`)
    })
  }

  async start(): Promise<void> {
    await this.page.route(/\/api\//, (route) => this.answer(route))
  }

  /**
   * An exception without a field excuses a refusal here, and one with a field excuses changes to
   * that field in unexpected. Neither kind does the work of the other.
   */
  private noteRefusal(reason: string): void {
    const isKnown = EXCEPTIONS.some(({ file, field }) => file === this.file && !field)
    if (!isKnown) this.note(`it can't be saved as it was: ${reason}`)
  }

  private async answer(route: Route): Promise<void> {
    const request = route.request()
    // Reads and chat requests pass without being recorded. Any other request is recorded even when
    // it is refused, which is how a form's body is had without storing it.
    if (request.method() === 'GET' || request.url().includes('/chat/')) return route.fallback()
    this.sent.push({ request, body: bodyOf(request) })
    if (!this.isRefusing) return route.fallback()
    return route.fulfill({ json: { code: 400, msg: 'refused', data: null } })
  }

  protected async tryPart(prefix: string, opened: Set<string>, depth = 0): Promise<void> {
    const address = this.page.url()
    // Asked for anew at each use, because loading the page or opening a layer replaces the
    // elements.
    const part = () => (depth ? this.layers.last() : this.guide.content)
    await this.noteNameless(part())
    if (await part().evaluate(hasSaveButton)) {
      this.step = `${prefix}editor`
      await this.trySave(part())
      await this.load(address)
    }
    const heading = await part().evaluate((element) => element.querySelector('thead')?.textContent ?? '')
    // A button counts as opened by the head of the first table together with its own name, so the
    // same name under another table is tried again.
    for (const name of await part().evaluate(formButtons, undefined)) {
      if (opened.has(heading + name)) continue
      opened.add(heading + name)
      this.step = prefix + name
      // What acts at once is refused, and so does nothing.
      this.isRefusing = true
      await part().evaluate(formButtons, name)
      await this.guide.settle()
      const inMenu = this.page.getByRole('menuitem', { name: '编辑' })
      if (await inMenu.count()) {
        this.step += ' › 编辑'
        await inMenu.first().click()
        await this.guide.settle()
      }
      this.isRefusing = false
      const isQuestion = await this.page.locator(QUESTION).filter({ visible: true }).count()
      // A layer must have been added to those already open: one at depth 0, two at depth 1. A
      // detail view is searched for buttons of its own, but a detail view inside it is not.
      if (!isQuestion && (await this.layers.count()) > depth) {
        if (!DETAIL.test(name)) await this.trySave(this.layers.last())
        else if (!depth) await this.tryPart(`${this.step} › `, opened, 1)
      }
      await this.returnTo(address, depth)
    }
  }

  private async noteNameless(part: Locator): Promise<void> {
    if (SHOWS_CODES.test(this.file)) return
    const texts = await part.evaluate(namelessTexts, dictCodes(this.server.db))
    if (texts.length) this.note(`it has no name for ${texts.join(', ')}`)
  }

  /**
   * Gets the request of the untouched form, makes the edits, and leaves the form open with them
   * for compare to save. The last matching button is taken, one that says save before any other
   * primary one.
   */
  private async trySave(part: Locator): Promise<void> {
    await this.noteNameless(part)
    const buttons = part.locator('button.ant-btn-primary').filter({ visible: true })
    const named = buttons.filter({ hasText: SAVE })
    const save = (await named.count()) ? named.last() : buttons.last()
    if (!(await buttons.count())) return
    await part.evaluate(mistypeNumbers)
    // Refusing lasts through both presses below, so nothing is stored before compare has read the
    // records. It must end before compare, whose own presses are meant to reach the server.
    this.isRefusing = true
    let first = await this.press(save)
    const edits = (await part.count()) ? await this.edit(part) : []
    const isTyped = edits.some(({ kind }) => kind !== 'tick')
    // The edits have to be taken out of this later body again. That works by the typed values, so
    // a form that was merely ticked gets no second press.
    if (!first && isTyped) {
      // Some wait until there is something to save.
      first = await this.press(save)
      if (first) first.body = withoutEdits(first.body, edits)
    }
    this.isRefusing = false
    if (first) await this.compare(save, first, edits)
    else if (isTyped && FOR_EXISTING.test(this.step)) this.noteRefusal(await this.hints())
  }

  private async compare(save: Locator, asItWas: Sent, edits: Edit[]): Promise<void> {
    this.tried.push(`${this.file} › ${this.step}`)
    const { db } = this.server
    const before = readStored(db)
    // This goes to the server without the page, so the route handler neither sees nor refuses it.
    const refusal = await this.sendAsColleague(asItWas)
    if (refusal) return this.noteRefusal(refusal)
    const unasked = this.unexpected(changesSince(before, db).changes)
    if (unasked.length) this.note(`saved as it was, it changes ${listed(unasked)}`)
    if (!edits.length) return

    const theirs = await this.editAsColleague(asItWas, edits)
    // Read after the other edit is stored, so that the comparison below shows only what the form's
    // own save does.
    const between = readStored(db)
    for (let count = 0; count < MAX_PRESSES && !(await this.press(save)); count += 1);
    const { changes, texts } = changesSince(between, db)
    // A change in a field that the other edit touched never counts as the user's own. If the save
    // puts the old value back there, it is reported among the others below.
    const isOwn = ({ field, after }: Change) =>
      !theirs.includes(field) && edits.some((edit) => isFrom(edit, after))
    // A text is looked for anywhere in the changed or added records, while a number or a tick
    // needs a changed field of its own.
    const lost = edits.filter((edit) =>
      edit.kind === 'text' ? !texts.includes(asText(edit.to)) : !changes.some(isOwn),
    )
    if (lost.length)
      this.note(`it doesn't store ${lost.map(({ to }) => to).join(', ')}: ${await this.hints()}`)
    const others = this.unexpected(changes.filter((change) => !isOwn(change)))
    if (others.length) this.note(`beside what was edited, it changes ${listed(others)}`)
  }

  private unexpected(changes: Change[]): Change[] {
    const isTrue = ({ field }: Change) =>
      EXCEPTIONS.some((each) => each.file === this.file && each.field?.test(field))
    return changes.filter((change) => !isTrue(change))
  }

  private async hints(): Promise<string> {
    const texts = '.ant-form-item-explain-error, .ant-message-notice, .ant-modal-confirm-content'
    return (await this.page.locator(texts).allInnerTexts()).join(' | ')
  }

  private async edit(part: Locator): Promise<Edit[]> {
    const fields = await part.evaluate(changeableFields, FIELDS)
    const edits: Edit[] = []
    for (const { index, kind, value } of fields.slice(0, fields[0]?.kind === 'text' ? MAX_TYPED : 1)) {
      const field = part.locator(FIELDS).nth(index)
      // A number goes to the next whole one, 12.5 to 13 and 7 to 8.
      const to = kind === 'number' ? String(Math.floor(Number(value)) + 1) : otherText(value, index)
      if (kind === 'tick') await field.dispatchEvent('click')
      else await field.fill(to)
      edits.push({ kind, from: value, to })
    }
    return edits
  }

  private async press(save: Locator): Promise<Sent | undefined> {
    // Emptied at each press, so that the answer is the first PUT of this press and not of an
    // earlier one. A click that fails within its time is no error; it leaves the list empty, and
    // the caller may press again.
    this.sent = []
    const isPressed = await save.click({ timeout: 1500 }).then(
      () => true,
      () => false,
    )
    if (isPressed) await this.guide.settle()
    // What a colleague has moved to another year, say, can't be found any more.
    const saveUnseen = this.page.getByRole('button', { name: '仍然保存' })
    if (await saveUnseen.count()) {
      await saveUnseen.click()
      await this.guide.settle()
    }
    return this.sent.find(({ request }) => request.method() === 'PUT')
  }

  /** Answers why it was refused. */
  private async sendAsColleague({ request, body }: Sent): Promise<string | undefined> {
    const answer = await this.server.inject({
      method: 'PUT',
      url: request.url().replace(this.server.url, ''),
      headers: { authorization: request.headers().authorization, 'content-type': 'application/json' },
      payload: JSON.stringify(body),
    })
    // The code in the body decides, not the HTTP status.
    const { code, msg } = answer.json<{ code: number; msg: string }>()
    return code === 200 ? undefined : msg
  }

  /** Changes the first field that the server lets them change, but for those of the user; answers what that has changed. */
  private async editAsColleague(asItWas: Sent, edits: Edit[]): Promise<string[]> {
    const body = (asItWas.body ?? {}) as Record<string, unknown>
    const own = edits.map(({ from }) => from)
    // Each try starts from the untouched body with one field altered, and the first that is
    // accepted and leaves a change ends the search. The fields answered are those that changed in
    // the records, which may be more than the one sent. If none works, the list is empty and the
    // form's edits are checked alone.
    for (const [name, value] of Object.entries(body)) {
      if (/id$|status|type|code|no$/i.test(name) || own.includes(String(value))) continue
      const other = otherValue(value)
      if (other === undefined) continue
      const before = readStored(this.server.db)
      if (await this.sendAsColleague({ ...asItWas, body: { ...body, [name]: other } })) continue
      const { changes } = changesSince(before, this.server.db)
      if (changes.length) return changes.map(({ field }) => field)
    }
    return []
  }
}

function bodyOf(request: Request): unknown {
  try {
    // Playwright throws here when the body isn't valid JSON; such a request is still recorded,
    // without a body.
    return request.postDataJSON()
  } catch {
    return undefined
  }
}

function otherValue(value: unknown): unknown {
  if (typeof value === 'number') return value + 1
  if (typeof value !== 'string') return undefined
  // The day becomes the 15th, or the 16th if it was the 15th: 2024-03-02 gives 2024-03-15. Both
  // exist in every month, so the date stays valid.
  if (/^\d{4}-\d\d-\d\d$/.test(value)) return value.replace(/\d\d$/, (day) => (day === '15' ? '16' : '15'))
  return /[^\x20-\x7e]/.test(value) ? `${value}彼` : undefined
}

/** A code stays one by another last letter. */
const otherText = (value: string, index: number) =>
  /^[\x20-\x7e]+$/.test(value) ? value + value.at(-1) : `${value}己${index}`

/**
 * Puts the old value back wherever a whole value equals a typed one, at any depth. With an edit
 * from 12.5 to 13, the number 13 becomes 12.5 again, still as a number.
 */
function withoutEdits(value: unknown, edits: Edit[]): unknown {
  if (typeof value === 'string') return edits.find(({ to }) => to === value)?.from ?? value
  if (typeof value === 'number') return Number(edits.find(({ to }) => to === String(value))?.from ?? value)
  if (Array.isArray(value)) return value.map((each) => withoutEdits(each, edits))
  if (!value || typeof value !== 'object') return value
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, withoutEdits(each, edits)]))
}

/**
 * Written as JSON without the outer quotes, because the records are searched as JSON: a"b stands
 * there as a\"b and wouldn't be found otherwise.
 */
const asText = (value: unknown) => JSON.stringify(value ?? '').replace(/^"|"$/g, '')

/**
 * A text may be part of a longer stored one, a number must match exactly, and any change will do
 * for a tick.
 */
const isFrom = ({ kind, to }: Edit, after: unknown) =>
  kind === 'text' ? asText(after).includes(asText(to)) : kind === 'tick' || String(after) === to

const listed = (changes: Change[]) =>
  changes
    .slice(0, 8)
    .map(({ field, before, after }) => `${field} from ${brief(before)} to ${brief(after)}`)
    .join(', ')
const brief = (value: unknown) => JSON.stringify(value)?.slice(0, 80)

import { isDate } from './clock.ts'

/** A text in the languages that the client speaks. */
export type Text = readonly [zh: string, en: string]

/** Thrown by a route to refuse a request; the user reads the text. */
export class Refusal extends Error {
  readonly code: number
  readonly text: Text

  constructor(zh: string, en: string, code = 400) {
    super(zh)
    this.text = [zh, en]
    this.code = code
  }
}

const NAME = /(No|^code|^name|^title)$/

/** Does something to each of the rows that a user has ticked; a refusal says which of them it means. */
export function eachOf<Row extends object>(rows: readonly Row[], run: (row: Row) => unknown): void {
  for (const row of rows) {
    try {
      run(row)
    } catch (error) {
      const name = Object.entries(row).find(([key, value]) => NAME.test(key) && value)?.[1] as unknown
      if (!(error instanceof Refusal) || rows.length < 2 || !name) throw error
      const [zh, en] = error.text
      if (zh.includes(String(name))) throw error
      throw new Refusal(`${name}：${zh}`, `${name}: ${en}`, error.code)
    }
  }
}

export class NotFound extends Refusal {
  constructor() {
    super(
      '记录不存在、已被删除，或不在您的数据范围内',
      'The record does not exist, has been deleted, or is not among the data you may see',
      404,
    )
  }
}

export class Forbidden extends Refusal {
  constructor() {
    super('没有权限', 'Access denied', 403)
  }
}

/** An answer that is a file instead of an envelope. */
export class FileAnswer {
  readonly data: Buffer | string
  readonly type: string
  readonly name?: string

  constructor(data: Buffer | string, type: string, name?: string) {
    this.data = data
    this.type = type
    this.name = name
  }
}

export function expectDate(date: unknown): void {
  if (!isDate(date)) throw new Refusal('日期无效', 'The date is not valid')
}

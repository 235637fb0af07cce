import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { babelParse, parse, type SFCTemplateBlock } from 'vue/compiler-sfc'

export type TemplateNode = NonNullable<SFCTemplateBlock['ast']>['children'][number]

/** What the checks look at in a piece of code. */
export interface Code {
  type: string
  start: number
  end: number
  name?: string
  value?: unknown
  key?: Code
  callee?: Code
  /** Of a declaration. */
  id?: Code
  init?: Code
  arguments?: Code[]
  properties?: Code[]
  /** What `...` spreads, or a function returns. */
  argument?: Code
  /** What an assignment gives. */
  right?: Code
  /** What stands before `as`. */
  expression?: Code
  elements?: (Code | null)[]
  /** Of an arrow function, a catch clause, an interface. */
  body?: Code
  params?: Code[]
}

const isCode = (value: unknown): value is Code => typeof (value as Code | null)?.type === 'string'

/** One file of the client, parsed once for all that look at it. */
export class Source {
  readonly file: string
  readonly text: string
  #parts?: { code: string; template: TemplateNode[] }
  #program?: Code

  constructor(file: string, text: string) {
    this.file = file
    this.text = text
  }

  private get parts() {
    return (this.#parts ??= this.file.endsWith('.vue')
      ? partsOf(this.text)
      : { code: this.text, template: [] })
  }

  /** Its script, from whose beginning a piece's `start` and `end` count. */
  get code(): string {
    return this.parts.code
  }

  get template(): TemplateNode[] {
    return this.parts.template
  }

  textOf({ start, end }: Code): string {
    return this.code.slice(start, end)
  }

  /** Shows each piece of the script, or of a part of it, together with all that it stands in, the nearest last. */
  inspect(look: (piece: Code, around: Code[]) => void, within?: Code): void {
    const around: Code[] = []
    const visit = (piece: Code) => {
      look(piece, around)
      around.push(piece)
      for (const part of Object.values(piece).flat()) if (isCode(part)) visit(part)
      around.pop()
    }
    this.#program ??= babelParse(this.code, { sourceType: 'module', plugins: ['typescript'] })
      .program as unknown as Code
    visit(within ?? this.#program)
  }
}

function partsOf(text: string) {
  const { script, scriptSetup, template } = parse(text, { sourceMap: false }).descriptor
  return {
    code: `${script?.content ?? ''}\n${scriptSetup?.content ?? ''}`,
    template: template?.ast?.children ?? [],
  }
}

const SOURCES = join(import.meta.dirname, '../src')

/** The client without its texts and tests. */
export const sources = readdirSync(SOURCES, { recursive: true, encoding: 'utf8' })
  .filter((file) => /(?<!\.test|\.d)\.(ts|vue)$/.test(file) && !file.startsWith('locales'))
  .map((file) => new Source(file, readFileSync(join(SOURCES, file), 'utf8')))

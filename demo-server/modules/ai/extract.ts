/*
 * Answers three routes: the kinds of document that the caller may have read, a guess at which of
 * them a text is, and the reading of a text into the data of one form. All three start from the
 * targets that the caller has the right to. The last two get their text from documentOf, which
 * refuses when nothing readable was sent. A target's doubts go through warn into a list that is
 * returned beside the data, so they don't stop the answer.
 */
import type {
  AiExtractCandidate,
  AiExtraction,
  AiExtractTarget,
  AiWarning,
} from '../../../src/api/ai/extract.ts'
import { Refusal } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { expectFeature, spend } from './config.ts'
import { claimTarget } from './extractClaims.ts'
import { customerTarget, materialTarget, supplierTarget } from './extractMasters.ts'
import { purchaseOrderTarget, salesOrderTarget } from './extractOrders.ts'

/**
 * The order counts in detection: the sort there is stable, so of two kinds with equally many signs
 * the earlier one comes first.
 */
const TARGETS = [
  salesOrderTarget,
  purchaseOrderTarget,
  customerTarget,
  supplierTarget,
  materialTarget,
  claimTarget,
]

/** Stands in for a model: it reads labelled values and tables by fixed rules, and no pictures. */
export default defineModule({
  name: 'ai',
  routes({ db, get, post }) {
    const options = { perm: 'ai:extract:use' }

    get<AiExtractTarget[]>(
      '/ai/extract/targets',
      (call) => targetsOf(call).map(({ key, label }) => ({ key, label: call.say(...label) })),
      options,
    )

    post<AiExtractCandidate[]>(
      '/ai/extract/detect',
      async (call) => {
        const { text } = await documentOf(call)
        // A sign counts once however often it occurs. Without a hit, match gives null, which makes
        // an empty Set, and the kind drops out. One sign gives a confidence of 1/2 and three give
        // 3/4, so it never reaches 1.
        return targetsOf(call)
          .map((target) => ({ ...target, words: [...new Set(text.toLowerCase().match(target.signs))] }))
          .filter(({ words }) => words.length)
          .toSorted((a, b) => b.words.length - a.words.length)
          .slice(0, 3)
          .map(({ key, label, words }) => ({
            key,
            label: call.say(...label),
            confidence: words.length / (words.length + 1),
            reason: call.say(`出现了：${words.join('、')}`, `Mentions ${words.join(', ')}`),
          }))
      },
      options,
    )

    post<AiExtraction>(
      '/ai/extract',
      async (call) => {
        const { text, unread, key } = await documentOf(call)
        // A kind that the caller has no right to is refused in the same way as an unknown key.
        const target = targetsOf(call).find((each) => each.key === key)
        if (!target) throw new Refusal('不能识别为这类单据', "Documents can't be read as this kind")
        const warnings: AiWarning[] = []
        const warn = (field: string, zh: string, en: string) =>
          void warnings.push({ field, message: call.say(zh, en) })
        for (const name of unread) {
          warn(
            'files',
            `演示服务器没有模型，未读取「${name}」`,
            `The demo server has no model and didn't read "${name}"`,
          )
        }
        const { form, route, label, read } = target
        const found = read({ db, text, warn })
        return {
          form,
          route,
          label: call.say(...label),
          source: 'demo',
          ...found,
          ...spend(call, 'EXTRACT', text, found.extracted),
          warnings,
        }
      },
      options,
    )
  },
})

const targetsOf = ({ can }: Call) => TARGETS.filter(({ perm }) => can(perm))

async function documentOf({ db, upload }: Call) {
  expectFeature(db, 'EXTRACT')
  const { fields, files } = await upload()
  const readable = files.filter(({ name }) => /\.(csv|tsv|txt)$/i.test(name))
  // The empty line between the parts ends a table, so the rows of one file aren't read under the
  // head of another. Without carriage returns, splitting at line feeds leaves no stray character
  // in the last cell.
  const text = [fields.text ?? '', ...readable.map(({ data }) => new TextDecoder().decode(data))]
    .join('\n\n')
    .replaceAll('\r', '')
  if (!text.trim()) {
    throw new Refusal(
      '演示服务器没有模型，只能读取文字、表格和文本文件，不能读取图片和 PDF',
      'The demo server has no model: it reads text, workbooks and text files, but no images or PDF files',
    )
  }
  return {
    text,
    key: fields.target,
    unread: files.filter((file) => !readable.includes(file)).map(({ name }) => name),
  }
}

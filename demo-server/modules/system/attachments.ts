import { FileAnswer, Forbidden, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { files } from '../../files.ts'
import { defineModule, type Call } from '../../module.ts'
import { publicConfig } from '../../settings.ts'
import { announce, defineSignal } from '../../signals.ts'
import { defineTable, type Row } from '../../state.ts'

interface AttachmentRow extends Row {
  bizType: string
  bizId: string
  fileId: number
  fileName: string
  fileSize: number
  createByName: string
  createTime: string
}

export const attachments = defineTable<AttachmentRow>()

interface FilesQuestion {
  bizType?: string
  bizId?: string
  /** Filled in by the module whose record it is, if that is the partner's own. */
  needs?: { read: string; write: string }
}

export const partnerAsksForFiles = defineSignal<FilesQuestion>()

const isPartner = ({ user }: Call) => Boolean(user.supplierId || user.customerId)

function expectAccess(call: Call, { bizType, bizId }: FilesQuestion, purpose: 'read' | 'write'): void {
  if (!isPartner(call)) return
  const question: FilesQuestion = { bizType, bizId }
  announce(call, partnerAsksForFiles, question)
  if (!question.needs || !call.can(question.needs[purpose])) throw new Forbidden()
}

export default defineModule({
  name: 'system',
  partners: true,

  routes({ db, get, post, del }) {
    get('/system/attachment', (call) => {
      const { bizType, bizId } = call.query
      expectAccess(call, { bizType, bizId }, 'read')
      return db(attachments).rows.filter((file) => file.bizType === bizType && file.bizId === bizId)
    })
    post('/system/attachment', async (call) => {
      const { fields, files: parts } = await call.upload()
      expectAccess(call, fields, 'write')
      const file = parts[0]
      if (!file || !fields.bizType || !fields.bizId) throw new Refusal('请选择文件', 'Choose a file')
      const { attachmentMaxMb } = publicConfig(db)
      if (file.data.length > attachmentMaxMb * 1024 * 1024) {
        throw new Refusal(`文件不能超过 ${attachmentMaxMb}MB`, `The file exceeds ${attachmentMaxMb} MB`)
      }
      return db(attachments).insert({
        bizType: fields.bizType,
        bizId: fields.bizId,
        fileId: db(files).insert(file).id,
        fileName: file.name,
        fileSize: file.data.length,
        createByName: call.user.nickname,
        createTime: now(),
      })
    })
    get('/system/attachment/:id/download', (call) => {
      const attachment = db(attachments).get(call.id)
      expectAccess(call, attachment, 'read')
      const { data, type } = db(files).get(attachment.fileId)
      return new FileAnswer(data, type, attachment.fileName)
    })
    del('/system/attachment/:id', (call) => {
      const attachment = db(attachments).get(call.id)
      expectAccess(call, attachment, 'write')
      db(files).remove([attachment.fileId])
      db(attachments).remove([attachment.id])
    })
  },
})

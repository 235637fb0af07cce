/*
 * Lists, stores, downloads and deletes files attached to business records. A record is named by
 * bizType and bizId together, and each route asks expectRecord about it before touching the
 * attachment, with 'write' for adding and deleting. The contents lie in the files table, and the
 * attachment row points to them by fileId.
 */
import { FileAnswer, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { files } from '../../files.ts'
import { defineModule } from '../../module.ts'
import { publicConfig } from '../../settings.ts'
import { defineTable, type Row } from '../../state.ts'
import { expectRecord } from './recordAccess.ts'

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

export default defineModule({
  name: 'system',
  partners: true,
  tenants: true,

  routes({ db, get, post, del }) {
    get('/system/attachment', async (call) => {
      const { bizType, bizId } = call.query
      await expectRecord(call, call.query)
      return db(attachments).rows.filter((file) => file.bizType === bizType && file.bizId === bizId)
    })
    post('/system/attachment', async (call) => {
      const { fields, files: parts } = await call.upload()
      // The form has to be read first, since it brings the fields that name the record.
      await expectRecord(call, fields, 'write')
      const file = parts[0]
      if (!file || !fields.bizType || !fields.bizId) throw new Refusal('请选择文件', 'Choose a file')
      const { attachmentMaxMb } = publicConfig(db)
      // A file of exactly the limit passes: at 10 MB that is 10485760 bytes.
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
    get('/system/attachment/:id/download', async (call) => {
      // The request gives only the attachment's id, so the row is fetched first to learn which
      // record to check.
      const attachment = db(attachments).get(call.id)
      await expectRecord(call, attachment)
      const { data, type } = db(files).get(attachment.fileId)
      return new FileAnswer(data, type, attachment.fileName)
    })
    del('/system/attachment/:id', async (call) => {
      const attachment = db(attachments).get(call.id)
      await expectRecord(call, attachment, 'write')
      // The contents go along with the row, which holds their id.
      db(files).remove([attachment.fileId])
      db(attachments).remove([attachment.id])
    })
  },
})

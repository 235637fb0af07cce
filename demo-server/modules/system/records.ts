/*
 * Keeps files attached to business records and lists the changes made to those records. The bytes
 * lie in the files table, while an attachment row ties a fileId to its record and to the name
 * shown. In both lists, bizType and bizId together identify the record.
 */
import { Refusal, FileAnswer } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { changeLog, files } from '../../records.ts'
import { toPage } from '../../resource.ts'
import { publicConfig } from '../../settings.ts'
import { defineTable, type Row } from '../../state.ts'

interface AttachmentRow extends Row {
  bizType: string
  /**
   * Text, as it comes from the form and the query. The change log holds numbers instead, hence the
   * conversion there.
   */
  bizId: string
  fileId: number
  fileName: string
  fileSize: number
  createByName: string
  createTime: string
}

const attachments = defineTable<AttachmentRow>()

export default defineModule({
  name: 'system',

  routes({ db, get, post, del }) {
    get('/system/attachment', ({ query }) =>
      db(attachments).rows.filter((file) => file.bizType === query.bizType && file.bizId === query.bizId),
    )
    post('/system/attachment', async ({ upload, user }) => {
      const { fields, files: parts } = await upload()
      const file = parts[0]
      if (!file || !fields.bizType || !fields.bizId) throw new Refusal('请选择文件', 'Choose a file')
      // Read at each upload. A file of exactly the limit passes: 10 MB allows 10485760 bytes.
      const { attachmentMaxMb } = publicConfig(db)
      if (file.data.length > attachmentMaxMb * 1024 * 1024) {
        throw new Refusal(`文件不能超过 ${attachmentMaxMb}MB`, `The file exceeds ${attachmentMaxMb} MB`)
      }
      // The file is stored while this row is being built, as the row needs its id. The uploader's
      // nickname is copied, so a later change of name does not show here.
      return db(attachments).insert({
        bizType: fields.bizType,
        bizId: fields.bizId,
        fileId: db(files).insert(file).id,
        fileName: file.name,
        fileSize: file.data.length,
        createByName: user.nickname,
        createTime: now(),
      })
    })
    get('/system/attachment/:id/download', ({ id }) => {
      const attachment = db(attachments).get(id)
      const { data, type } = db(files).get(attachment.fileId)
      return new FileAnswer(data, type, attachment.fileName)
    })
    del('/system/attachment/:id', ({ id }) => {
      // The file has to go first, because its id is known only from the attachment row that the
      // next line removes.
      db(files).remove([db(attachments).get(id).fileId])
      db(attachments).remove([id])
    })

    get('/system/change-log', ({ query }) => {
      const changes = db(changeLog).rows.filter(
        (change) => change.bizType === query.bizType && change.bizId === Number(query.bizId),
      )
      // Entries added to the table last come first.
      return toPage(changes.toReversed(), query)
    })
  },
})

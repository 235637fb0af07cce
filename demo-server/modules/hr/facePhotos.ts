/*
 * Keeps one face photo per employee: one route tells whether a photo exists and when it was
 * stored, one returns the image itself, and two more replace or delete it. Each route first
 * resolves the employee through what the caller may see, and a photo's row id equals the
 * employee's id. When an employee is removed, the listener drops the photo as well.
 */
import type { FacePhoto } from '../../../src/api/hr/face.ts'
import { FileAnswer, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { defineTable, type Row } from '../../state.ts'
import { employeeRemoving, employees } from './staff.ts'

/** By the employee's id. */
export const facePhotos = defineTable<Row & { data: Buffer; type: string; updatedAt?: string }>()

const PATH = '/hr/employee/:id/face-photo'
const reading = { perm: 'hr:employee:list' }
const writing = { perm: 'hr:employee:edit' }

export default defineModule({
  name: 'hr',
  listeners: [employeeRemoving.listen(({ db }, { id }) => db(facePhotos).remove([id]))],

  routes({ db, get, post, del }) {
    const employeeId = (call: Call<unknown>) => seenBy(call)(employees).get(call.id).id

    get<FacePhoto>(
      PATH,
      (call) => {
        const photo = db(facePhotos).find(employeeId(call))
        return { registered: Boolean(photo), updatedAt: photo?.updatedAt ?? null }
      },
      reading,
    )
    get(
      `${PATH}/image`,
      (call) => {
        const { data, type } = db(facePhotos).get(employeeId(call))
        return new FileAnswer(data, type)
      },
      reading,
    )
    post(
      PATH,
      async (call) => {
        const [file] = (await call.upload()).files
        const id = employeeId(call)
        // A file of exactly 5,242,880 bytes still passes, and a request without a file gets the
        // same refusal.
        if (!file || !['image/jpeg', 'image/png'].includes(file.type) || file.data.length > 5 * 1024 * 1024) {
          throw new Refusal(
            '请上传不超过 5 MB 的 JPEG 或 PNG 照片',
            'Upload a JPEG or PNG photo of up to 5 MB',
          )
        }
        // The row id is the employee's own, so the old photo has to go before the new one is
        // inserted.
        db(facePhotos).remove([id])
        db(facePhotos).insert({ id, data: file.data, type: file.type, updatedAt: now() })
      },
      writing,
    )
    del(PATH, (call) => db(facePhotos).remove([employeeId(call)]), writing)
  },
})

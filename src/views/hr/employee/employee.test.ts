/*
 * Tests three parts of the employee pages: the payload sent on saving, the conversion of imported
 * rows, and the face photo when another employee is shown during an upload. The face and
 * department requests are mocked, so the results depend on the data given here.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { getFacePhoto, uploadFacePhoto } from '@/api/hr/face'
import { deferred, mountComposable } from '@/composables/testing'
import { message } from '@/ui'
import { convertRows } from '@/utils/importRows'
import { emptyEmployee, toEmployeePayload } from './employeeModel'
import { importColumns, importSample } from './importColumns'
import { useFacePhoto } from './useFacePhoto'

vi.mock('@/api/hr/face')
// The name 一组 stands twice in this tree, once below 研发部 and once at the top, which makes it
// ambiguous for the import.
vi.mock('@/api/system/dept', () => ({
  listDepts: async () => [
    { id: 1, name: '研发部', children: [{ id: 2, name: '一组' }] },
    { id: 3, name: '一组' },
  ],
}))

// The four cases cross a new or existing employee with the account right. The password goes along
// for a new employee even without the right, while the roles need the right; an existing employee
// without it sends no account at all.
it.each([
  [undefined, true, { password: 'Secret123', roleIds: [3] }],
  [undefined, false, { password: 'Secret123' }],
  [7, true, { password: 'Secret123', roleIds: [3] }],
  [7, false, undefined],
])('saving employee %s with the account right %s sends the account %j', (id, canManage, account) => {
  const form = { ...emptyEmployee(), id, deptName: '研发部', password: 'Secret123', roleIds: [3] }
  const { account: sent, ...fields } = toEmployeePayload(form, canManage)
  expect(sent).toEqual(account)
  // The form holds these four as well, but they are no fields of the employee record and must not
  // slip in among them.
  for (const name of ['id', 'deptName', 'password', 'roleIds']) expect(fields).not.toHaveProperty(name)
  // The empty form has an empty text as its email, so null here shows that blanks are converted,
  // while a filled default such as FULL_TIME stays.
  expect(fields).toMatchObject({ empType: 'FULL_TIME', email: null, userId: null })
})

it('imports the sample row, and reports a department name that occurs twice', async () => {
  // The lookup is run by hand, because convertRows takes the finished lookups in a map by column
  // key.
  const departments = await importColumns.find(({ key }) => key === 'deptId')!.lookup!()
  const rows = [
    { ...importSample, rowNum: 2 },
    { ...importSample, rowNum: 3, deptId: '一组' },
  ]
  const converted = convertRows(rows, importColumns, new Map([['deptId', departments]]))
  expect(converted.rows[0]!.data.deptId).toBe(1)
  expect(converted.errors).toEqual([
    { rowNum: 3, message: expect.stringContaining('有多个部门名为「一组」') },
  ])
})

it('keeps an upload with the employee for whom it was begun', async () => {
  // A promise settled by hand holds the upload open while the employee changes.
  const sending = deferred<void>()
  const success = vi.spyOn(message, 'success')
  vi.mocked(getFacePhoto).mockImplementation(async (id) => ({ registered: false, updatedAt: `of ${id}` }))
  vi.mocked(uploadFacePhoto).mockReturnValue(sending.promise)
  vi.stubGlobal('createImageBitmap', undefined)
  const file = new Blob(['photo'], { type: 'image/png' })
  const shown = ref(1)
  const { result } = mountComposable(() => useFacePhoto(() => shown.value))

  const upload = result.upload(1, file)
  // Lets the upload get as far as its request. If the employee changed sooner, the check before
  // sending would stop it and the request would not be recorded.
  await flushPromises()
  shown.value = 2
  sending.resolve()
  await upload
  // Employee 1 is no longer on screen, so this call returns without sending; that is why one
  // recorded request is expected below.
  await result.upload(1, file)
  await flushPromises()
  vi.unstubAllGlobals()

  expect(vi.mocked(uploadFacePhoto).mock.calls.map(([id]) => id)).toEqual([1])
  expect(success).not.toHaveBeenCalled()
  // The mock writes the id into updatedAt, which shows whose photo is loaded.
  expect(result.photo.value?.updatedAt).toBe('of 2')
})

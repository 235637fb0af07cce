/*
 * Pins how drive entries are classified, when their content may be edited, which names are
 * accepted, and how list totals and upload progress come out. The entries are partial on purpose,
 * so the rows also fix what a missing field means.
 */
import { expect, it } from 'vitest'
import {
  CLOUD_ONLINE_EDIT_MAX_BYTES,
  cloudFileKind,
  cloudTotal,
  isValidCloudName,
  mayEditContent,
  uploadPercent,
} from './cloudFiles'

// A folder's kind wins over its png name, a name without a dot is taken whole as the extension,
// and svg, being in no group, is a plain file.
it.each([
  [{ extension: 'PDF' }, 'pdf'],
  [{ name: 'a.b.WEBM' }, 'video'],
  [{ name: 'md' }, 'text'],
  [{ name: 'drawing.svg' }, 'file'],
  [{ name: 'a.png', kind: 'FOLDER' }, 'folder'],
  [undefined, 'file'],
])('takes %o for %s', (entry, kind) => expect(cloudFileKind(entry)).toBe(kind))

// A row's `permissions` replaces the default object whole, so the last one shows that 1 doesn't
// pass for true.
it.each([
  [{ extension: 'docx', sizeBytes: CLOUD_ONLINE_EDIT_MAX_BYTES }, true],
  [{ extension: 'docx', sizeBytes: CLOUD_ONLINE_EDIT_MAX_BYTES + 1 }, false],
  [{ extension: 'docx', canEdit: false }, false],
  [{ name: 'a.docx' }, false],
  [{ extension: 'txt', canEdit: false }, true],
  [{ extension: 'txt', permissions: { update: 1 as unknown as true } }, false],
])('lets %o be edited: %s', (entry, may) =>
  expect(mayEditContent({ permissions: { update: true }, ...entry })).toBe(may),
)

// The filter keeps whatever is accepted, so a failure shows the names that got through.
it('refuses names that could be paths', () => {
  expect(
    [' ', '.', ' .. ', 'a/b', 'a\\b', 'a\tb', '报价\u202efdp.exe', 'x'.repeat(256), null].filter(
      isValidCloudName,
    ),
  ).toEqual([])
  expect([' 合同 ', '.env', 'x'.repeat(255)].every(isValidCloudName)).toBe(true)
})

// A total of 0 must win over the one record beside it.
it('counts lists of every shape', () => {
  expect(
    [{ records: [1], total: 0 }, { list: [1], count: '7' }, { list: [1] }, [1, 2], null].map(cloudTotal),
  ).toEqual([0, 7, 1, 2, 0])
})

it('rounds progress down, and an empty file is whole only when it is done', () => {
  expect(uploadPercent({ file: { size: 3 }, completedBytes: 2, state: 'uploading' })).toBe(66)
  expect(['uploading', 'done'].map((state) => uploadPercent({ file: { size: 0 }, state }))).toEqual([0, 100])
})

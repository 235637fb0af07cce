/*
 * Tests the check of a chosen file and the handling of overlapping uploads, with the API module
 * mocked so that no request is sent.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { inspectApkUpload, type ApkInspection } from '@/api/system/appRelease'
import { refusalOf } from './apk'
import { useInspection } from './useInspection'

vi.mock('@/api/system/appRelease')

// 104,857,600 bytes are exactly 100 MiB and still pass; one more is refused. An empty file gets
// the same message key as one that is too large.
it.each([
  ['APP.APK', 104_857_600, undefined],
  ['app.apk', 104_857_601, 'appUpdate.apkTooLarge'],
  ['app.apk', 0, 'appUpdate.apkTooLarge'],
  ['app.apk.zip', 1, 'appUpdate.invalidApk'],
])('judges %s of %i bytes', (name, size, refusal) => expect(refusalOf({ name, size })).toBe(refusal))

it('cancels the first upload for a second file, and never shows its late answer', async () => {
  const uploads: { signal?: { aborted: boolean }; answer: (result: ApkInspection) => void }[] = []
  vi.mocked(inspectApkUpload).mockImplementation(
    (_file, transfer) => new Promise((answer) => uploads.push({ signal: transfer?.signal, answer })),
  )
  // The composable registers a cleanup with `onScopeDispose`, which needs an active scope.
  const { state, start } = effectScope().run(useInspection)!
  const both = [start(new File(['1'], 'a.apk')), start(new File(['2'], 'b.apk'))]
  // The answers arrive in reverse, so the cancelled upload is the last to finish.
  uploads[1]!.answer({ versionName: '2.0.0' } as ApkInspection)
  uploads[0]!.answer({ versionName: '1.0.0' } as ApkInspection)
  await Promise.all(both)
  expect(uploads.map(({ signal }) => signal?.aborted)).toEqual([true, false])
  expect(state.value).toEqual({ result: { versionName: '2.0.0' } })
})

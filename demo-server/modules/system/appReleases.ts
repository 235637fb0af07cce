/*
 * Stores uploaded app packages as releases and moves them between DRAFT, PUBLISHED and WITHDRAWN.
 * The same checks serve a trial inspection, which saves nothing, and the real upload, which adds a
 * draft. The release row and the package bytes lie in two tables under one id, so they are added
 * and deleted together. Only a draft can be edited or removed, while a withdrawn release can be
 * published again.
 */
import type { ApkInspection, AppRelease, AppReleaseDraft } from '../../../src/api/system/appRelease.ts'
import { FileAnswer, Refusal } from '../../answers.ts'
import { APK_TYPE, inspectPackage, packageOf, packages, releases } from '../../appPackage.ts'
import { now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { platformGroup } from './menuGroups.ts'

/**
 * Hands the release back so that a caller can check and change it in one expression; a refusal is
 * thrown before anything is assigned.
 */
function expectStatus(release: AppRelease, ...allowed: AppRelease['status'][]): AppRelease {
  if (allowed.includes(release.status)) return release
  throw new Refusal('当前状态不允许此操作', 'The status of the release does not allow this')
}

async function uploaded({ db, upload }: Call) {
  const { files, fields } = await upload()
  const [file] = files
  if (!file) throw new Refusal('请先选择安装包', 'Choose a package first')
  const inspection = inspectPackage(file.name, file.data)
  // Drafts and withdrawn releases count too, and an equal code is refused: with 5 and 7 present, 7
  // fails and 8 passes. The first release has nothing to be compared with.
  if (db(releases).rows.some(({ versionCode }) => versionCode >= inspection.versionCode)) {
    throw new Refusal('内部版本号必须高于已有版本', 'The version code must be above those of all releases')
  }
  return { inspection, data: file.data, fields }
}

export default defineModule({
  name: 'system',
  menus: {
    '/system': [
      platformGroup({
        id: 1014,
        name: ['App 版本', 'App Releases'],
        path: 'app-release',
        component: 'system/app-release/index',
        icon: 'MobileOutlined',
        perms: 'sys:appRelease:list',
        buttons: {
          'sys:appRelease:add': ['上传新版本', 'Upload releases'],
          'sys:appRelease:edit': ['编辑草稿', 'Edit drafts'],
          'sys:appRelease:publish': ['发布与撤回', 'Publish and withdraw'],
          'sys:appRelease:remove': ['删除草稿', 'Delete drafts'],
        },
      }),
    ],
  },

  routes({ db, get, post, put, resource }) {
    const path = '/system/app-release'
    const needs = (action: string) => ({ perm: `sys:appRelease:${action}` })

    resource(path, releases, {
      only: ['list', 'remove'],
      perms: 'sys:appRelease',
      removing: (release) => void expectStatus(release, 'DRAFT'),
      // The bytes would otherwise stay behind under an id that no release has.
      removed: ({ id }) => void db(packages).delete(id),
    })

    post<ApkInspection>(`${path}/inspect`, async (call) => (await uploaded(call)).inspection, needs('add'))
    // The upload spread the inspection into the release row, so the row itself answers and the
    // package is not read again.
    get<ApkInspection>(`${path}/:id/inspect`, ({ id }) => db(releases).get(id), needs('edit'))
    get(
      `${path}/:id/apk`,
      ({ id }) => new FileAnswer(packageOf(db, db(releases).get(id)), APK_TYPE),
      needs('list'),
    )

    post<number>(
      path,
      async (call) => {
        const { inspection, data, fields } = await uploaded(call)
        // Form fields arrive as text, so only the exact word 'true' forces the update; 'false' or
        // a missing field does not.
        const draft = { notes: fields.notes ?? '', forceUpdate: fields.forceUpdate === 'true' }
        const { id } = db(releases).insert({
          ...inspection,
          ...draft,
          status: 'DRAFT',
          metadataVerified: true,
        })
        // Comes after the insert, which supplies the id.
        db(packages).set(id, data)
        return id
      },
      needs('add'),
    )
    // Just these two fields are taken from the body, so an edit cannot touch the status or what
    // the inspection found.
    put<void, AppReleaseDraft>(
      `${path}/:id`,
      ({ id, body: { notes, forceUpdate } }) =>
        void Object.assign(expectStatus(db(releases).get(id), 'DRAFT'), { notes, forceUpdate }),
      needs('edit'),
    )
    post(
      `${path}/:id/publish`,
      ({ id }) => {
        const release = expectStatus(db(releases).get(id), 'DRAFT', 'WITHDRAWN')
        // Publishing a withdrawn release again overwrites the earlier time.
        Object.assign(release, { status: 'PUBLISHED', publishedAt: now() })
      },
      needs('publish'),
    )
    post(
      `${path}/:id/withdraw`,
      ({ id }) => void (expectStatus(db(releases).get(id), 'PUBLISHED').status = 'WITHDRAWN'),
      needs('publish'),
    )
  },
})

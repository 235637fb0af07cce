import { Forbidden } from '../../answers.ts'
import { loadedModules, type Call } from '../../module.ts'

/** Files and histories are for those who may open their record, and only some of them may add files. */
export async function expectRecord(
  { db, can, request }: Call<unknown>,
  { bizType = '', bizId }: { bizType?: string; bizId?: string },
  purpose: 'read' | 'write' = 'read',
): Promise<void> {
  const { authorization } = request.headers
  for (const { records } of db(loadedModules)) {
    const [path, right] = records?.[bizType] ?? []
    if (!path || (purpose === 'write' && !can(right!))) continue
    const answer = await request.server.inject({
      url: `/api${path}/${Number(bizId)}`,
      headers: { authorization },
    })
    if (answer.json<{ code: number }>().code === 200) return
  }
  throw new Forbidden()
}

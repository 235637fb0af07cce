/*
 * Classifies drive entries, decides whether their content may be edited and which roles fit them,
 * and reduces list answers and upload tasks to plain values. The extension groups feed
 * `cloudFileKind`, which `mayEditContent` combines with the permission flags and the rules for
 * online editing. Nothing here keeps state, and the functions that take an entry as `AnyEntry`
 * accept a missing one.
 */
import { shownFileName } from '../fileName'
import type { CloudEntry, CloudFlag, CloudList, CloudPermissionFlags, CloudRole } from './recordTypes'

const MIB = 1024 * 1024
export const CLOUD_UPLOAD_MAX_BYTES = 500 * MIB
export const CLOUD_TEXT_PREVIEW_MAX_BYTES = 5 * MIB
export const CLOUD_ONLINE_EDIT_MAX_BYTES = 100 * MIB

export const CLOUD_FLAGS: readonly CloudFlag[] = ['read', 'download', 'update', 'create', 'delete']

/**
 * The keys are the kinds that `cloudFileKind` returns. Extensions must stand here in lower case,
 * since they are compared after lowercasing.
 */
const EXTENSIONS = {
  pdf: ['pdf'],
  image: ['png', 'jpg', 'jpeg', 'webp', 'gif', 'bmp'],
  video: ['mp4', 'webm'],
  audio: ['mp3', 'wav', 'ogg', 'm4a'],
  office: ['doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx'],
  text: 'txt md csv json log xml yaml yml ini sql java py c cpp css js ts'.split(' '),
}

export type CloudFileKind = keyof typeof EXTENSIONS | 'folder' | 'file'

type AnyEntry = Partial<CloudEntry> | null | undefined

export const isCloudFolder = (entry: AnyEntry): boolean => entry?.kind === 'FOLDER'

export function cloudFileKind(entry: AnyEntry): CloudFileKind {
  if (isCloudFolder(entry)) return 'folder'
  // `||` lets an empty extension fall back to the name: "a.b.WEBM" gives "webm".
  const extension = (entry?.extension || entry?.name?.split('.').at(-1) || '').toLowerCase()
  const group = Object.entries(EXTENSIONS).find(([, extensions]) => extensions.includes(extension))
  return (group?.[0] as CloudFileKind | undefined) ?? 'file'
}

export function canEditOnline(entry: AnyEntry): boolean {
  // Only the `extension` field counts, not the name. An unknown size is taken as 0 and passes;
  // exactly 100 MiB still passes.
  const isEditable = ['docx', 'xlsx', 'pptx'].includes(entry?.extension?.toLowerCase() ?? '')
  return isEditable && (entry?.sizeBytes ?? 0) <= CLOUD_ONLINE_EDIT_MAX_BYTES
}

export function hasCloudPermission(
  record: { permissions?: CloudPermissionFlags } | null | undefined,
  flag: CloudFlag,
): boolean {
  // The comparison is strict because the flags come from outside: a missing flag or a truthy 1
  // grants nothing.
  return record?.permissions?.[flag] === true
}

/** Whether the user may change the file's content in the browser. */
export function mayEditContent(entry: AnyEntry): boolean {
  if (!hasCloudPermission(entry, 'update') || isCloudFolder(entry)) return false
  // Text files depend on neither `canEdit` nor the size limit; these bind office files alone.
  return cloudFileKind(entry) === 'text' || (entry?.canEdit !== false && canEditOnline(entry))
}

/** The roles that can be granted on it, or asked for. */
export function grantableRoles(entry: AnyEntry): CloudRole[] {
  // A docx above the online limit therefore offers no editor role.
  return isCloudFolder(entry) || canEditOnline(entry)
    ? ['viewer', 'downloader', 'editor']
    : ['viewer', 'downloader']
}

/** The category under which its folders are browsed. */
export function cloudSource({ spaceKind }: Pick<CloudEntry, 'spaceKind'>): 'personal' | 'chat' | 'company' {
  return spaceKind === 'PERSONAL' ? 'personal' : spaceKind === 'CHAT' ? 'chat' : 'company'
}

export function isValidCloudName(name: unknown): boolean {
  const text = String(name ?? '').trim()
  // Null and blanks end up as '' and are refused. So is a name that `shownFileName` would alter,
  // as one with a character that reverses the reading direction.
  if (['', '.', '..'].includes(text) || text.length > 255 || text !== shownFileName(text)) return false
  return ![...text].some((letter) => letter < ' ' || '\u007f/\\'.includes(letter))
}

export function cloudRecords<Row>(answer: CloudList<Row> | null | undefined): Row[] {
  return Array.isArray(answer) ? answer : (answer?.records ?? answer?.list ?? [])
}

export function cloudTotal(answer: CloudList<unknown> | null | undefined): number {
  // `??` keeps a total of 0. Without total and count, the rows at hand are counted; a count of "7"
  // becomes 7.
  const total = Array.isArray(answer) ? undefined : (answer?.total ?? answer?.count)
  return Number(total ?? cloudRecords(answer).length)
}

export function uploadPercent(task: {
  file: { size: number }
  completedBytes?: number
  state: string
}): number {
  // An empty file has no share to compute, and dividing by 0 would give NaN.
  if (!task.file.size) return task.state === 'done' ? 100 : 0
  // Rounding down keeps 100 for a complete transfer: 2 of 3 bytes give 66. The cap holds when more
  // bytes are reported than the file has.
  return Math.min(100, Math.floor(((task.completedBytes ?? 0) * 100) / task.file.size))
}

/** The server's or the transfer's own words; empty when there are none. */
export const failureText = (error: unknown): string => (error instanceof Error ? error.message : '')

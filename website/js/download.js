/*
 * Fills the download page from release.json; a missing version, size or hash leaves the page's own
 * text.
 */
import { loadRelease, packageUrl } from './release.js'

const byId = (id) => document.getElementById(id)

const release = await loadRelease('/downloads/release.json')
if (release) {
  const { versionName, publishedDate, bytes, downloadUrl, sha256 } = release
  if (versionName)
    byId('version').textContent = [`版本 ${versionName}`, publishedDate].filter(Boolean).join(' · ')
  // Counts in units of 2^20 bytes: 52428800 shows as 50.0 MB.
  if (Number.isFinite(bytes))
    byId('size').textContent = `${(bytes / 2 ** 20).toFixed(1)} MB · Android 7.0 及以上版本`
  byId('apk').href = packageUrl(downloadUrl) ?? '/downloads/tavora-release.apk'
  if (sha256) byId('hash').textContent = `SHA-256：${sha256}`
}

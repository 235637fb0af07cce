/**
 * Supplies the texts for managing Android App releases, from choosing an APK through draft,
 * publishing and withdrawal, and for the update check in the App itself. The nested status table
 * is keyed by upper-case state codes, so a new state needs an entry there. Placeholders in braces
 * must keep their names, since callers fill them by name. The current version text adds its own
 * "v", so {version} has to come without one: 2.5.57 reads "Current version v2.5.57". The 100 MiB
 * limit is written out in both the APK hint and the too-large error, so a change of limit must
 * reach both.
 */
export default {
  add: 'Upload new release',
  edit: 'Edit draft',
  detail: 'Release details',
  publish: 'Publish',
  republish: 'Publish again',
  withdraw: 'Withdraw',
  check: 'Check for updates',
  workflow:
    'Choose APK → Read version automatically → Add release notes → Save draft → Publish. The App will then offer users the update.',
  rolloutHint:
    'Online updates are supported from App 2.5.57. Earlier versions need one installation from the official website before they can update in the App.',
  sameSignature:
    'Upload an Android APK with the existing package name and signing certificate. Verify installation and core features on a device before publishing.',
  versionName: 'Version name',
  versionCode: 'Version code',
  minSdk: 'Minimum Android API',
  notes: 'Release notes',
  notesHint: 'Tell users what has improved. The text is shown as it is in the update prompt.',
  forceUpdate: 'Require update',
  forceHint:
    'When enabled, users of older App versions must update to continue. Optional updates are the default.',
  optional: 'Optional update',
  mandatory: 'Required update',
  apk: 'Installation package',
  selectApk: 'Choose APK',
  apkHint:
    'APK only, up to 100 MiB. The version, package name, signature and minimum Android version are read automatically.',
  detectedMetadata: 'Package details (read automatically)',
  autoMetadataHint: 'Choose an installation package. Its version and other details will appear here.',
  parsing: 'Reading and verifying the APK. Please wait…',
  parseFailed: 'APK verification failed',
  retryApk: 'Choose a valid APK and try again.',
  metadataUnverified: 'APK verification unavailable',
  legacyMetadataUnavailable:
    'The original release record is retained for reference, but its APK cannot be verified. Upload a valid APK before publishing.',
  size: 'Package size',
  publishedAt: 'Published at',
  packageName: 'Package name',
  sha256: 'Package SHA-256',
  certificate: 'Signing certificate SHA-256',
  status: {
    DRAFT: 'Draft',
    PUBLISHED: 'Published',
    WITHDRAWN: 'Withdrawn',
  },
  draftSaved: 'Draft saved. Verify its details and publish it to offer the update.',
  published: 'Release published',
  withdrawn: 'Release withdrawn',
  deleted: 'Draft deleted',
  publishTitle: 'Publish version {version}?',
  publishHint:
    'Verify the APK, version code and release notes. Eligible Apps will receive the update after publication.',
  forcePublishHint: 'This release requires an update. Users of older versions must update before continuing.',
  withdrawTitle: 'Withdraw version {version}?',
  withdrawHint:
    'This version will no longer be recommended. Installed Apps will not be downgraded, and previously issued package links will remain usable.',
  deleteTitle: 'Delete draft {version}?',
  immutable:
    'Published and withdrawn releases cannot be edited. Upload an APK with a higher version code for further changes.',
  draftApkFixed:
    'Version details are read from the APK. Only release notes and the update requirement can be edited. To replace the APK, delete the draft and upload it again.',
  uploading: 'Uploading the APK. Keep this page open.',
  verifying: 'Upload complete. Verifying and saving the draft.',
  invalidApk: 'Choose an .apk installation package',
  apkTooLarge: 'The installation package cannot exceed 100 MiB',
  currentVersion: 'Current version v{version}',
  enableOnlineUpdate: 'Enable online updates',
  oldAppTitle: 'Upgrade the App once',
  oldAppHint:
    'This package does not support online updates yet, or the update service is not ready. Restart the App and retry. For older versions, open the official download page in your phone browser and install the latest App to enable update checks.',
  officialDownload: 'Official download page',
}

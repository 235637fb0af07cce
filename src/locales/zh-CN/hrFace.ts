/**
 * Face photo texts; camera failures are told apart by cause, and `noLiveness` openly says that a
 * photo of a photo can't be ruled out.
 */
export default {
  cameraTitle: '拍摄本人正面照片',
  cameraTip: '请正视摄像头，保持面部完整、光线充足，画面中仅保留本人。',
  starting: '正在打开摄像头…',
  noLiveness: '当前采用登记照片与现场照片比对，不含活体检测，无法排除照片翻拍。',
  retryCamera: '重新打开摄像头',
  takePhoto: '拍照并继续',
  cameraUnsupported: '当前环境无法打开摄像头，请使用 HTTPS 页面或新版 App。',
  cameraPermission: '未获摄像头权限，请在浏览器或系统设置中允许后重试。',
  cameraNotFound: '未找到可用摄像头，请换用带摄像头的设备。',
  cameraUnavailable: '暂时无法打开摄像头，请检查是否被其他应用占用后重试。',
  captureFailed: '暂时无法获取照片，请重新打开摄像头后拍摄。',
}

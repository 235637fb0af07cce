/**
 * Words the camera step that takes a face photo. It guides the pose, states plainly that no
 * liveness detection takes place, and tells apart an unsupported page, a denied permission, a
 * missing camera and a busy one. Keep the noLiveness notice in line with what the comparison
 * really does.
 */
export default {
  cameraTitle: 'Take a Front-facing Photo',
  cameraTip:
    'Face the camera with good lighting. Keep your whole face visible and ensure only you are in the frame.',
  starting: 'Opening the camera…',
  noLiveness:
    'This compares the registered and captured photos without liveness detection. A replayed photo cannot be ruled out.',
  retryCamera: 'Reopen Camera',
  takePhoto: 'Take Photo and Continue',
  cameraUnsupported: 'The camera is unavailable here. Use an HTTPS page or the latest App.',
  cameraPermission: 'Camera access was denied. Allow access in browser or device settings and try again.',
  cameraNotFound: 'No camera was found. Use a device with a camera.',
  cameraUnavailable:
    'Unable to open the camera. Check whether another application is using it and try again.',
  captureFailed: 'Unable to capture the photo. Reopen the camera and try again.',
}

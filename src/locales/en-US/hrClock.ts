/**
 * Words the failures of reading Wi-Fi for clocking in. Missing app support, denied permission,
 * disabled location services, no connection, a running read, a timeout and unusable data have
 * separate messages, because the user has to do something different about most of them.
 */
export default {
  wifiAppRequired:
    'Wi-Fi clocking requires the latest Android App. Browsers and older App versions cannot read the current office access point.',
  wifiPermission:
    'Reading Wi-Fi requires precise location permission. Enable it in system settings and try again.',
  wifiLocationDisabled: 'Enable system location services before reading Wi-Fi.',
  wifiNotConnected: 'Wi-Fi is disconnected. Connect to an approved office access point.',
  wifiBusy: 'Wi-Fi is being read. Please try again shortly.',
  wifiTimeout: 'Wi-Fi request timed out. Check the connection and permissions, then try again.',
  wifiUnavailable: 'Unable to read valid Wi-Fi information. Check the connected network and try again.',
  retry: 'Try again',
}

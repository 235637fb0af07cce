/**
 * Explains in three guides, for a Windows PC, an Android phone and a router or AP, how to find the
 * BSSID that an attendance rule needs. Steps are pairs of a title and a text, such as connectTitle
 * and connect, so both halves have to change together. The general warnings apply to the three
 * guides: a BSSID is not the computer's physical address, the phone's randomized MAC or the
 * router's WAN or LAN address, and one Wi-Fi name can have several. An AP serving 2.4 GHz and 5
 * GHz, for instance, needs two entries in the rule.
 */
export default {
  title: 'How to find the BSSID',
  intro:
    'Connect to the office Wi-Fi you want to configure, then choose a method below. A BSSID identifies a wireless access point. No Wi-Fi password is needed.',
  checkTitle: 'Check before saving',
  addressWarning:
    'Do not use the computer’s Physical address, the phone’s randomized MAC, or a WAN / LAN address printed on the router.',
  multiplePoints:
    'One Wi-Fi name may have multiple BSSIDs. Add each required AP and radio band, such as 2.4 GHz / 5 GHz, as a separate office access point.',
  windows: {
    tab: 'Windows PC',
    connectTitle: 'Connect to the office Wi-Fi',
    connect:
      'Connect the PC to the wireless network you want to configure. An Ethernet connection alone cannot provide its Wi-Fi BSSID.',
    commandTitle: 'Run the command',
    command: 'Open Command Prompt or PowerShell and run:',
    copyTitle: 'Copy the BSSID',
    copy: 'In the connected interface, check the SSID and copy the address on the BSSID line.',
    permissionTitle: 'If Windows asks for location permission',
    permission:
      'Recent Windows 11 versions restrict BSSID access. Go to Settings → Privacy & security → Location, allow the location access requested by Windows, and retry. If company policy locks these settings, contact your administrator or use the router / AP dashboard.',
    microsoftHelp: 'Read Microsoft’s guidance',
  },
  android: {
    tab: 'Android phone',
    connectTitle: 'Connect to the office Wi-Fi',
    connect: 'Open Wi-Fi / WLAN in the system settings and connect to the network you want to configure.',
    detailsTitle: 'Open the network’s details',
    details: 'Tap the connected network or its gear icon. Some phones keep the BSSID under advanced details.',
    copyTitle: 'Enter the BSSID',
    copy: 'Enter that BSSID in the attendance rule. Some phones do not display it; use a Windows PC or the router / AP dashboard instead.',
    appTitle: 'The latest App can fill it in for you',
    app: 'Return to the rule editor and tap “Read current Wi-Fi”. Allow precise location permission when prompted and turn on system location services.',
  },
  router: {
    tab: 'Router / AP',
    viewMethod: 'View the router / AP method',
    openTitle: 'Open the dashboard',
    open: 'Open the dashboard of a router, AP or wireless controller that you are authorized to manage.',
    findTitle: 'Find the office network',
    find: 'Under the wireless, Wi-Fi or AP information, find the BSSID of the office SSID. Mind the device and the radio band.',
    copyTitle: 'Add each access point',
    copy: 'Add each AP and radio-band BSSID approved for attendance to the rule separately, and check its network name.',
  },
}

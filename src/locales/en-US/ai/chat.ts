/**
 * Offers two ways on when AI is off: opening the settings, or asking an administrator.
 */
export default {
  goSettings: 'Open AI settings',
  contactAdmin: 'Ask your administrator to switch it on',
}

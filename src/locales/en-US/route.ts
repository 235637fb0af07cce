/**
 * Names the pages outside the business modules; the keys have two parts, as in route.login.
 */
export default {
  login: 'Sign In',
  imLogin: 'Authorized Sign-in',
  dashboard: 'Home',
  profile: 'My Profile',
  messages: 'My Messages',
  manuals: 'Operation Manuals',
  chat: 'Chat',
  mobile: 'Field Work',
  screen: 'Data Screen',
  notFound: 'Page Not Found',
}

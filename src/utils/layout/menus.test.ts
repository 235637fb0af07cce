/*
 * Checks that a menu tree with relative, absolute and external paths turns into full page paths,
 * breadcrumbs and translated names. The `menu` helper builds a visible page whose fields a test
 * may override, and the checks of paths share `tree` without changing it. Names are compared with
 * the app's real texts, so editing those can break an expectation here.
 */
import { describe, expect, it } from 'vitest'
import {
  flattenMenuPages,
  joinMenuPath,
  menuBreadcrumbs,
  mobileMenuPages,
  translateMenus,
  withoutMobileMenus,
  type MenuRecord,
} from './menus'

const menu = (id: number, path: string, more: Partial<MenuRecord> = {}): MenuRecord => ({
  id,
  path,
  name: `服务器${id}`,
  type: 'C',
  visible: 1,
  ...more,
})

const tree = [
  menu(9000, '/fin', {
    type: 'M',
    visible: 0,
    children: [menu(9001, 'voucher'), menu(9002, '/hr/employee'), menu(9003, 'secret', { visible: 0 })],
  }),
  menu(9010, 'm', { type: 'M', children: [menu(9011, 'pick')] }),
]

it.each([
  ['', 'fin', '/fin'],
  ['/fin/', 'voucher', '/fin/voucher'],
  ['/fin', '/hr', '/hr'],
  ['/fin', 'https://example.com', 'https://example.com'],
  ['/fin', '', '/fin'],
  ['', '', '/'],
])('joins %j and %j to %s', (base, path, full) => expect(joinMenuPath(base, path)).toBe(full))

it('lists visible pages, also below hidden directories', () => {
  expect(flattenMenuPages(withoutMobileMenus(tree)).map((page) => page.path)).toEqual([
    '/fin/voucher',
    '/hr/employee',
  ])
  expect(mobileMenuPages(tree).map((page) => page.path)).toEqual(['/m/pick'])
  // Hiding the phone root empties its whole list, whereas the hidden directory 9000 above still
  // yields its visible pages.
  expect(mobileMenuPages([{ ...tree[1]!, visible: 0 }])).toEqual([])
  expect(
    menuBreadcrumbs(tree)
      .get('/fin/secret')
      ?.map((step) => step.title),
  ).toEqual(['服务器9000', '服务器9003'])
})

describe('menu names', () => {
  it('come from our texts where there are some, unless an administrator has chosen them', () => {
    // Menu 99 goes by its permission, which comes before the id. Menu 4 has no text and keeps the
    // given name.
    const names = translateMenus([
      menu(3, 'a'),
      menu(4, 'b'),
      menu(99, 'c', { perms: 'hr:employee:resetPwd' }),
      menu(5, 'd', { renamed: true }),
    ]).map(({ name }) => name)
    expect(names).toEqual(['审批中心', '服务器4', '员工账号重置密码', '服务器5'])
  })

  it('lose the old user administration with all below it', () => {
    // The component removes menu 1 whatever its type, and page 2 with it; the permission removes
    // only pages, so directory 5 stays.
    const old = [
      menu(1, 'a', { component: 'system/user/index', type: 'M', children: [menu(2, 'b')] }),
      menu(3, 'c', { perms: 'sys:user:list' }),
      menu(5, 'd', { perms: 'sys:user:list', type: 'M' }),
    ]
    expect(translateMenus(old).map(({ id }) => id)).toEqual([5])
    expect(translateMenus(undefined)).toEqual([])
  })
})

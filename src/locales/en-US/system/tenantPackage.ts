/**
 * Words the packages that decide which menus a tenant has. Editing a package reaches the tenants
 * that already have it, while disabling it just stops further assignment, and the two tips keep
 * these effects apart.
 */
export default {
  name: 'Package Name',
  inputName: 'Enter a package name',
  add: 'New Package',
  edit: 'Edit Package',
  confirmDelete: 'Delete the package "{name}"?',
  tenantCount: 'Tenants',
  statusTip: 'A disabled package cannot be given to more tenants',
  menus: 'Features',
  menusTip: 'Changes affect every tenant that has this package',
  selectMenus: 'Choose at least one menu',
  menuDetail: 'Menus in Detail',
  menuDetailTip: 'Add or remove single pages and buttons',
}

/*
 * Adds the four scanning pages for handheld work to the mobile menu, under permissions named after
 * the tasks they carry out.
 */
import type { Text } from '../../answers.ts'
import { defineModule, type PageMenu } from '../../module.ts'

/**
 * The path also names the component's folder, so the two have to be changed together.
 */
const page = (id: number, path: string, name: Text, icon: string, perms: string): PageMenu => ({
  id,
  name,
  path,
  component: `mobile/${path}/index`,
  icon,
  perms,
  roles: ['warehouse'],
})

export default defineModule({
  name: 'wms',
  menus: {
    '/m': [
      page(17001, 'receive', ['扫码收货', 'Receive'], 'InboxOutlined', 'scm:purchaseIn:add'),
      page(17002, 'putaway', ['上架移库', 'Put Away'], 'SwapOutlined', 'wms:transfer:add'),
      page(17003, 'pick', ['扫码拣货', 'Pick'], 'ShoppingCartOutlined', 'scm:delivery:pick'),
      page(17004, 'check', ['扫码盘点', 'Count'], 'ScanOutlined', 'wms:check:edit'),
    ],
  },
})

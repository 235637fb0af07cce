/*
 * Declares the menu pages for channel reports and for getting orders out of the house, with the
 * roles that may open them and the permissions behind their buttons. `page` derives a page's fixed
 * parts from its path, and the group functions then put the pages under their headings in '/scm'.
 */
import type { Text } from '../../answers.ts'
import { defineModule, type PageMenu } from '../../module.ts'
import { fulfilmentGroup, sellingGroup } from './menuGroups.ts'

/**
 * The path sets both component and permission: 'wave' gives `scm/wave/index` and `scm:wave:list`.
 * The role 'gm' is added to the roles passed in.
 */
const page = (
  id: number,
  path: string,
  name: Text,
  icon: string,
  roles: string[],
  buttons?: PageMenu['buttons'],
): PageMenu => ({
  id,
  name,
  path,
  component: `scm/${path}/index`,
  icon,
  perms: `scm:${path}:list`,
  roles: [...roles, 'gm'],
  buttons,
})

/**
 * Sales may open the delivery page too, but `buttonRoles` names only 'warehouse' and 'gm' for
 * picking and packing. 'gm' is spelled out there because `page` adds it to the page's roles alone.
 */
export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      sellingGroup(page(5506, 'channel', ['渠道上报', 'Channel Reports'], 'ShopOutlined', ['sales'])),
      fulfilmentGroup(
        {
          ...page(
            5501,
            'delivery',
            ['销售发货通知', 'Sales Delivery Notices'],
            'SendOutlined',
            ['sales', 'warehouse'],
            {
              'scm:delivery:add': ['新建与取消', 'Add and cancel'],
              'scm:delivery:pick': ['拣货', 'Pick'],
              'scm:delivery:pack': ['装箱', 'Pack'],
            },
          ),
          buttonRoles: {
            'scm:delivery:pick': ['warehouse', 'gm'],
            'scm:delivery:pack': ['warehouse', 'gm'],
          },
        },
        page(5502, 'wave', ['批量拣货', 'Pick Waves'], 'OrderedListOutlined', ['warehouse'], {
          'scm:wave:add': ['生成与取消', 'Create and cancel'],
          'scm:wave:pick': ['完成拣货', 'Complete picking'],
        }),
        page(5503, 'shipment', ['物流发运', 'Shipments'], 'TruckOutlined', ['sales', 'warehouse'], {
          'scm:shipment:add': ['新增', 'Add'],
          'scm:shipment:edit': ['修改', 'Edit'],
          'scm:shipment:remove': ['删除', 'Delete'],
          'scm:shipment:track': ['发运、跟踪与签收', 'Dispatch, track and sign'],
        }),
        page(5504, 'backorder', ['待发货与待收货订单', 'Orders to Ship & Receive'], 'FieldTimeOutlined', [
          'sales',
          'purchaser',
          'warehouse',
        ]),
        page(5505, 'consign', ['寄售结算', 'Consignment'], 'ReconciliationOutlined', ['sales', 'purchaser'], {
          'scm:consign:settle': ['结算', 'Settle'],
        }),
      ),
    ],
  },
})

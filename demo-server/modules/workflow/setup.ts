/*
 * Declares the workflow pages with their permissions and the dictionaries for categories, statuses
 * and task actions. `page` fills in what the menu entries have in common, and the two
 * administrative pages spread its result to replace the roles and add buttons.
 */
import type { Text } from '../../answers.ts'
import { defineModule, dict, type PageMenu } from '../../module.ts'

const page = (id: number, name: Text, path: string, icon: string, perms?: string): PageMenu => ({
  id,
  name,
  path,
  component: `workflow/${path}/index`,
  icon,
  perms,
  roles: ['staff'],
})

/**
 * A dictionary entry is a label, optionally followed by "|" and a colour. The keys are stored
 * values, such as the RUNNING, APPROVED and REJECTED that `start.ts` compares, so renaming one
 * here alone would separate it from its label.
 */
export default defineModule({
  name: 'workflow',
  menus: {
    '/workflow': [
      page(3001, ['发起申请', 'New Request'], 'start', 'FormOutlined'),
      page(3002, ['待我审批', 'Awaiting My Approval'], 'todo', 'AuditOutlined', 'wf:task:todo'),
      page(3003, ['我已审批', 'Handled by Me'], 'done', 'CheckCircleOutlined'),
      page(3004, ['抄送我的', 'Copied to Me'], 'copied', 'MailOutlined'),
      page(3005, ['我的申请', 'My Requests'], 'mine', 'FileTextOutlined'),
      {
        ...page(
          3006,
          ['审批单管理', 'Approval Documents'],
          'instance',
          'ProfileOutlined',
          'wf:instance:list',
        ),
        roles: ['gm'],
        buttons: { 'wf:instance:cancel': ['终止流程', 'Terminate processes'] },
      },
      {
        ...page(3007, ['审批流程设置', 'Approval Processes'], 'model', 'PartitionOutlined', 'wf:model:list'),
        roles: [],
        buttons: {
          'wf:model:add': ['新增流程', 'Add processes'],
          'wf:model:edit': ['编辑流程', 'Edit processes'],
          'wf:model:deploy': ['发布流程', 'Publish processes'],
          'wf:model:remove': ['删除流程', 'Delete processes'],
        },
      },
    ],
  },
  dicts: {
    wf_category: dict(
      '流程分类',
      {
        PURCHASE: '采购|blue',
        SALES: '销售|green',
        INVENTORY: '库存|cyan',
        FINANCE: '财务|gold',
        OTHER: '其他',
        PRODUCTION: '生产|geekblue',
        HR: '人事|magenta',
        PROJECT: '项目|purple',
        ADMIN: '行政|orange',
        QUALITY: '质量|volcano',
      },
      'BUSINESS',
    ),
    wf_status: dict('流程状态', {
      RUNNING: '审批中|processing',
      APPROVED: '已通过|success',
      REJECTED: '已拒绝|error',
      CANCELED: '已撤销',
    }),
    wf_task_action: dict('处理结果', {
      APPROVE: '同意|success',
      REJECT: '拒绝|error',
      TRANSFER: '转交|blue',
    }),
  },
})

import type { FormFieldType } from '../../../src/enums.ts'
import type { ProcessFormField } from '../../../src/api/workflow/model.ts'
import {
  approver,
  choose,
  copy,
  flow,
  head,
  initiator,
  otherwise,
  role,
  rule,
  together,
  user,
  when,
} from './design.ts'
import type { ProcessSeed } from './process.ts'

/** A required field has a label that ends in "*". */
const field = (key: string, label: string, type: FormFieldType = 'INPUT', more = ''): ProcessFormField => ({
  field: key,
  label: label.replace('*', ''),
  type,
  required: label.endsWith('*'),
  placeholder: type === 'SELECT' ? '' : more,
  ...(type === 'SELECT' && { options: more.split(' ') }),
})

/** The processes that people start by themselves. */
export const requestProcesses: ProcessSeed[] = [
  {
    modelKey: 'business_trip',
    name: '出差申请',
    category: 'HR',
    icon: 'CarOutlined',
    remark: '外出拜访客户、供应商或参加展会',
    form: [
      field('destination', '目的地*', 'INPUT', '城市及单位'),
      field('beginDate', '出发日期*', 'DATE'),
      field('days', '天数*', 'NUMBER'),
      field('transport', '交通方式', 'SELECT', '高铁 飞机 自驾'),
      field('budget', '预计费用（元）*', 'NUMBER'),
      field('reason', '出差事由*', 'TEXTAREA'),
    ],
    flow: flow(
      approver('主管审批', head()),
      choose(
        '行程判断',
        when(
          '时间长或费用高',
          [rule('days', 'GT', 3), rule('budget', 'GE', 5000)],
          approver('总经理审批', role('gm')),
        ),
        otherwise(),
      ),
      copy('抄送人事', role('hr')),
    ),
  },
  {
    modelKey: 'sample_use',
    name: '样品领用',
    category: 'INVENTORY',
    icon: 'GiftOutlined',
    remark: '领用样品送客户试用或参加展会',
    form: [
      field('sample', '样品*', 'INPUT', '名称和型号'),
      field('qty', '数量*', 'NUMBER'),
      field('purpose', '用途*', 'SELECT', '客户试用 展会展示 内部测试'),
      field('customer', '客户'),
      field('returnDate', '预计归还日期', 'DATE'),
    ],
    flow: flow(
      approver('主管审批', head()),
      approver('仓库发放', role('warehouse')),
      approver('领用人确认', initiator()),
    ),
  },
  {
    modelKey: 'equipment_purchase',
    name: '设备购置申请',
    category: 'PRODUCTION',
    icon: 'ToolOutlined',
    remark: '购置生产、检测设备，须经财务和技术评审',
    form: [
      field('equipment', '设备名称*'),
      field('model', '规格型号'),
      field('qty', '数量*', 'NUMBER'),
      field('amount', '预算金额（元）*', 'NUMBER'),
      field('reason', '购置理由*', 'TEXTAREA', '说明现状、用途和预期效果'),
    ],
    flow: flow(
      approver('主管审批', head()),
      copy('抄送信息部', user('admin')),
      together('联合评审', {
        财务评审: [approver('财务评审', role('accountant'), 'AND')],
        技术评审: [approver('技术评审', user('panlei', 'caiwen'), 'SEQUENTIAL')],
      }),
      choose(
        '金额判断',
        when('5 万元以上', [rule('amount', 'GE', 50000)], approver('总经理审批', role('gm'))),
        otherwise(),
      ),
      approver('采购办理', role('purchaser')),
    ),
  },
  {
    modelKey: 'office_supplies',
    name: '办公用品采购',
    category: 'PURCHASE',
    icon: 'ShoppingCartOutlined',
    remark: '部门办公用品、劳保用品统一采购',
    form: [
      field('items', '采购清单*', 'TEXTAREA', '每行一种：名称、数量'),
      field('amount', '预计金额（元）*', 'NUMBER'),
      field('needDate', '需用日期', 'DATE'),
    ],
    flow: flow(
      approver('主管审批', head()),
      choose(
        '金额判断',
        when('2000 元以上', [rule('amount', 'GE', 2000)], approver('财务审核', role('accountant'))),
        otherwise(),
      ),
      approver('采购办理', role('purchaser')),
      copy('通知申请人', initiator()),
    ),
  },
  {
    modelKey: 'seal_use',
    name: '用印申请',
    category: 'ADMIN',
    icon: 'SafetyCertificateOutlined',
    remark: '合同、证明等文件加盖公司印章',
    form: [
      field('document', '文件名称*'),
      field('seal', '印章*', 'SELECT', '公章 合同专用章 财务专用章 法定代表人章'),
      field('copies', '份数*', 'NUMBER'),
      field('purpose', '用途说明*', 'TEXTAREA'),
    ],
    flow: flow(
      approver('主管审批', head()),
      choose(
        '印章类别',
        when('公章或法人章', [rule('seal', 'IN', '公章,法定代表人章')], approver('总经理审批', role('gm'))),
        when('财务专用章', [rule('seal', 'EQ', '财务专用章')], approver('财务审批', user('yuhong'))),
        otherwise(),
      ),
      approver('盖章', role('hr')),
    ),
  },
  {
    modelKey: 'system_access',
    name: '系统权限申请',
    category: 'OTHER',
    icon: 'SafetyOutlined',
    remark: '开通或变更系统账号的权限',
    form: [
      field('scope', '申请权限*', 'INPUT', '模块和操作'),
      field('until', '使用期限', 'DATE'),
      field('reason', '申请原因*', 'TEXTAREA'),
    ],
    flow: flow(approver('主管审批', head()), approver('信息部开通', user('admin'))),
  },
  {
    modelKey: 'regular_employment',
    name: '转正申请',
    category: 'HR',
    icon: 'SolutionOutlined',
    remark: '试用期满后提交，由主管和人事确认',
    flow: flow(approver('主管审批', head()), approver('人事确认', role('hr'))),
  },
  {
    modelKey: 'business_card',
    name: '名片印制',
    category: 'ADMIN',
    icon: 'IdcardOutlined',
    remark: '已改为统一印制，不再单独申请',
    status: 0,
    form: [field('qty', '盒数*', 'NUMBER')],
    flow: flow(approver('行政办理', role('hr'))),
  },
  {
    modelKey: 'customer_visit',
    name: '客户来访接待',
    category: 'SALES',
    icon: 'TeamOutlined',
    remark: '安排接待、用车和参观',
    version: null,
    form: [
      field('customer', '来访单位*'),
      field('visitDate', '来访日期*', 'DATE'),
      field('people', '人数*', 'NUMBER'),
    ],
    flow: flow(approver('主管审批', head()), copy('抄送行政', role('hr'))),
  },
  {
    modelKey: 'supplier_access',
    name: '供应商准入评审',
    category: 'QUALITY',
    icon: 'ShopOutlined',
    version: null,
  },
]

// What the operator can sell: feature modules, each a top-level menu, and the sets that industries usually take.
import type { FeatureCatalog } from '../../../src/api/system/tenant.ts'
import { menus, type MenuRow } from '../../access.ts'
import type { Text } from '../../answers.ts'
import { topMenus } from '../../menus.ts'
import type { Database } from '../../state.ts'

/**
 * The catalog compares a module's group with this very array to mark it as required. A copy with
 * the same words would not count.
 */
const BASICS: Text = ['基础', 'Basics']
const SUPPLY: Text = ['供应链与生产', 'Supply chain and production']
const MANAGEMENT: Text = ['经营管理', 'Management']
const EXTRAS: Text = ['协同与扩展', 'Collaboration and extras']

/** A module's key is the path of its top-level menu. */
const MODULES: [key: string, group: Text, description: Text, requires?: string[]][] = [
  ['system', BASICS, ['组织、员工账号、角色和物料档案', 'Departments, staff accounts, roles and materials']],
  ['workflow', BASICS, ['待办、申请和审批流程', 'To-dos, requests and approval flows']],
  ['wms', SUPPLY, ['出入库、库存和盘点', 'Receipts, issues, stock and counts']],
  ['scm', SUPPLY, ['订单、合同、价格和发货', 'Orders, contracts, prices and deliveries'], ['wms']],
  ['mes', SUPPLY, ['BOM、计划、工单和报工', 'BOMs, plans, work orders and reports'], ['wms']],
  ['qms', SUPPLY, ['检验、不合格品和整改', 'Inspections, defects and corrections'], ['wms']],
  ['fin', MANAGEMENT, ['总账、往来、资金和资产', 'Ledger, bills, cash and assets']],
  ['hr', MANAGEMENT, ['员工、考勤和薪酬', 'Employees, attendance and pay']],
  ['crm', MANAGEMENT, ['线索、商机和售后', 'Leads, opportunities and service'], ['scm']],
  ['pm', MANAGEMENT, ['项目、任务和工时', 'Projects, tasks and hours']],
  ['bi', MANAGEMENT, ['经营概览和自助分析', 'Overviews and self-service analysis'], ['scm', 'fin']],
  ['jxc', MANAGEMENT, ['采购、销售和库存报表', 'Purchasing, sales and stock reports'], ['scm']],
  ['portal', EXTRAS, ['供应商在线接单和对账', 'Suppliers confirm orders and statements'], ['scm']],
  ['dealer', EXTRAS, ['经销商自助下单', 'Dealers place their own orders'], ['scm']],
  ['m', EXTRAS, ['用手机扫码作业', 'Scanning with a phone'], ['wms']],
  ['cloud', EXTRAS, ['企业文件存储与共享', 'Storing and sharing files']],
  ['ai', EXTRAS, ['问答和智能录入', 'Questions and assisted entry']],
]

/** Pages of other modules that every company needs. */
const BASIC_PAGES = ['wms/material/index', 'hr/employee/index']

/**
 * The basic modules are left out of these sets, because the catalog already marks them as
 * required.
 */
const INDUSTRIES: [key: string, name: Text, description: Text, features: string[]][] = [
  [
    'manufacturing',
    ['生产制造', 'Manufacturing'],
    ['从接单、生产到成本核算', 'From orders through production to costs'],
    ['wms', 'scm', 'mes', 'qms', 'fin', 'hr', 'portal', 'm'],
  ],
  [
    'trade',
    ['商贸流通', 'Wholesale'],
    ['进销存、经销商和财务', 'Buying, selling, dealers and finance'],
    ['wms', 'scm', 'fin', 'crm', 'jxc', 'dealer'],
  ],
  [
    'services',
    ['项目服务', 'Project services'],
    ['以项目和人员为中心', 'Built around projects and people'],
    ['pm', 'fin', 'hr', 'cloud'],
  ],
]

/** Pages that change the installation for everybody: of the system's own, tenants keep their roles and departments. */
const OPERATOR_ONLY = /^(monitor:|sys:(?!role:|dept:))/

/**
 * Walks depth first and returns the menu ahead of its descendants. A page reserved for the
 * operator takes its whole branch with it: "sys:dict:list" is cut, "sys:role:list" stays. A menu
 * of type "M" whose children have all been cut is dropped as well, so no empty directory is left.
 */
function below(rows: MenuRow[], menu: MenuRow): MenuRow[] {
  if (OPERATOR_ONLY.test(menu.perms)) return []
  const children = rows.filter(({ parentId }) => parentId === menu.id).flatMap((child) => below(rows, child))
  return menu.type === 'M' && !children.length ? [] : [menu, ...children]
}

/**
 * Starts from the menus without a parent, so the result holds everything that is left of the tree
 * after the cuts.
 */
export function grantableMenus(db: Database): MenuRow[] {
  const { rows } = db(menus)
  return rows.filter(({ parentId }) => !parentId).flatMap((top) => below(rows, top))
}

/**
 * Turns the module list into sellable features with the menu ids that each one grants. Without a
 * translator the names come out in Chinese.
 */
export function featureCatalog(db: Database, say = (zh: string, _en: string) => zh): FeatureCatalog {
  const { rows } = db(menus)
  // Every match goes through the same cuts as the full tree, so a feature never lists a page
  // reserved for the operator.
  const idsOf = (test: (menu: MenuRow) => boolean) =>
    rows
      .filter(test)
      .flatMap((menu) => below(rows, menu))
      .map(({ id }) => id)

  const features = MODULES.map(([key, group, description, requires = []]) => {
    // Relies on each module key having a top menu with the matching path; a key added to the list
    // without one would fail at the id below.
    const top = topMenus.find(({ path }) => path === `/${key}`)!
    // The system feature also takes the basic pages that stand under other menus. Their ids, with
    // anything below them, are then part of two features, but the directories above them are not
    // added.
    const isPart = ({ id, component }: MenuRow) =>
      id === top.id || (key === 'system' && BASIC_PAGES.includes(component))
    return {
      key,
      name: say(...top.name),
      description: say(...description),
      group: say(...group),
      required: group === BASICS,
      requires,
      menuIds: idsOf(isPart),
    }
  }).filter(({ menuIds }) => menuIds.length)

  // Must come after the features, which by now lack the modules that have no menus. Should
  // "dealer" have none, the trade set is offered without it instead of naming a feature that does
  // not exist.
  const industries = INDUSTRIES.map(([key, name, description, keys]) => ({
    key,
    name: say(...name),
    description: say(...description),
    features: keys.filter((each) => features.some((feature) => feature.key === each)),
  }))
  return { industries, features }
}

// The company that the demo server plays: its people, departments and business partners. Everything else refers
// to them by id, so a customer has one name and one address wherever it shows up.

export interface Department {
  id: number
  /** 0 for a top-level department. */
  parentId: number
  name: string
  leaderId: number | null
}

export interface Person {
  id: number
  username: string
  name: string
  deptId: number
  department: string
  /** Role keys; their names are in `roles`. */
  roles: string[]
  phone: string
  email: string
  /** Set for the people of a supplier or of a dealer: they see their portal only. */
  supplierId?: number
  customerId?: number
}

export interface Company {
  id: number
  code: string
  name: string
  contact: string
  phone: string
  address: string
  taxNo: string
}

export interface Role {
  id: number
  code: string
  name: string
}

export const companyName = '苏州远帆智能科技有限公司'

export const roles: Role[] = [
  ['admin', '系统管理员'],
  ['gm', '总经理'],
  ['sales', '销售'],
  ['purchaser', '采购'],
  ['planner', '计划员'],
  ['workshop', '车间主管'],
  ['warehouse', '仓库管理员'],
  ['quality', '质检'],
  ['accountant', '会计'],
  ['cashier', '出纳'],
  ['hr', '人事'],
  ['pm', '项目经理'],
  ['staff', '员工'],
  ['supplier', '供应商'],
  ['dealer', '经销商'],
].map(([code, name], index) => ({ id: index + 1, code: code!, name: name! }))

const departmentRows: [id: number, parentId: number, name: string, leaderId: number | null][] = [
  [1, 0, '总经办', 2],
  [2, 1, '销售部', 4],
  [3, 2, '华东销售组', 5],
  [4, 2, '华南销售组', 6],
  [5, 1, '采购部', 8],
  [6, 1, '生产中心', 10],
  [7, 6, '计划部', 11],
  [8, 6, '装配车间', 12],
  [9, 6, '贴片车间', 13],
  [10, 1, '仓储部', 14],
  [11, 1, '质量部', 16],
  [12, 1, '财务部', 18],
  [13, 1, '人事行政部', 21],
  [14, 1, '研发部', 23],
  [15, 1, '项目部', 25],
  [16, 1, '信息部', 1],
]

export const departments: Department[] = departmentRows.map(([id, parentId, name, leaderId]) => ({
  id,
  parentId,
  name,
  leaderId,
}))

const staffRows: [username: string, name: string, deptId: number, roles: string][] = [
  ['admin', '沈嘉禾', 16, 'admin'],
  ['luyuan', '陆远', 1, 'gm'],
  ['sales', '林晓彤', 3, 'sales'],
  ['zhouming', '周明轩', 2, 'sales'],
  ['chenyue', '陈悦', 3, 'sales'],
  ['huangzt', '黄梓涛', 4, 'sales'],
  ['wuqian', '吴倩', 4, 'sales'],
  ['xuwei', '许巍', 5, 'purchaser'],
  ['hejing', '何静', 5, 'purchaser'],
  ['zhengkai', '郑凯', 6, 'planner workshop'],
  ['songyu', '宋雨', 7, 'planner'],
  ['dengjun', '邓军', 8, 'workshop'],
  ['panlei', '潘磊', 9, 'workshop'],
  ['warehouse', '赵国强', 10, 'warehouse'],
  ['fangmin', '方敏', 10, 'warehouse'],
  ['caiwen', '蔡文', 11, 'quality'],
  ['tangli', '唐莉', 11, 'quality'],
  ['yuhong', '余红', 12, 'accountant'],
  ['jiangfan', '江帆', 12, 'accountant'],
  ['shixin', '石欣', 12, 'cashier'],
  ['qiulan', '邱岚', 13, 'hr'],
  ['maoyi', '毛艺', 13, 'hr'],
  ['guochen', '郭辰', 14, 'staff'],
  ['duanyi', '段毅', 14, 'staff'],
  ['weiran', '魏然', 15, 'pm'],
  ['longfei', '龙飞', 15, 'staff'],
  ['renxue', '任雪', 8, 'staff'],
  ['baiyang', '白杨', 8, 'staff'],
]

const staff: Person[] = staffRows.map(([username, name, deptId, roleText], index) => ({
  id: index + 1,
  username,
  name,
  deptId,
  department: departmentRows.find(([id]) => id === deptId)![2],
  roles: [...new Set([...roleText.split(' '), 'staff'])],
  phone: `1380000${1001 + index}`,
  email: `${username}@example.com`,
}))

function companies(prefix: string, rows: [name: string, contact: string, address: string][]): Company[] {
  return rows.map(([name, contact, address], index) => ({
    id: index + 1,
    code: `${prefix}${String(index + 1).padStart(4, '0')}`,
    name,
    contact,
    phone: `139${prefix === 'S' ? 1 : 2}000${1001 + index}`,
    address,
    taxNo: `9132050${prefix === 'S' ? 1 : 2}MA0000${String(index + 1).padStart(3, '0')}X`,
  }))
}

export const suppliers = companies('S', [
  ['无锡恒芯电子有限公司', '顾洋', '江苏省无锡市新吴区新华路 18 号'],
  ['东莞锐铭五金制品有限公司', '梁志成', '广东省东莞市长安镇振安东路 66 号'],
  ['宁波海固塑胶有限公司', '叶青', '浙江省宁波市北仑区大港四路 9 号'],
  ['深圳联创线缆有限公司', '谭伟', '广东省深圳市宝安区福海大道 120 号'],
  ['上海亿达包装材料有限公司', '俞敏', '上海市嘉定区外冈镇恒飞路 35 号'],
  ['常州精工电机有限公司', '汤波', '江苏省常州市武进区凤栖路 27 号'],
  ['厦门明视光电有限公司', '苏琳', '福建省厦门市集美区软件园三期 8 号楼'],
  ['苏州通达物流有限公司', '金晖', '江苏省苏州市工业园区现代大道 201 号'],
])

export const customers = companies('C', [
  ['杭州云栖暖通设备有限公司', '钱莹', '浙江省杭州市西湖区转塘街道 300 号'],
  ['南京安居智能家居有限公司', '孔祥', '江苏省南京市江宁区诚信大道 88 号'],
  ['广州南粤楼宇科技有限公司', '罗嘉欣', '广东省广州市黄埔区科学大道 162 号'],
  ['成都蜀能工程有限公司', '廖勇', '四川省成都市高新区天府五街 200 号'],
  ['北京北辰节能服务有限公司', '孟昭', '北京市朝阳区北辰东路 8 号'],
  ['武汉江城机电有限公司', '夏冰', '湖北省武汉市东湖高新区光谷大道 77 号'],
  ['青岛海晟贸易有限公司', '曲娜', '山东省青岛市市南区香港中路 40 号'],
  ['西安秦川自动化有限公司', '白帆', '陕西省西安市雁塔区科技路 50 号'],
  ['华东智控经销有限公司', '戴维新', '上海市闵行区虹桥商务区申虹路 1 号'],
  ['Nordlicht Gebäudetechnik GmbH', 'Anna Weber', 'Hafenstraße 12, Hamburg'],
])

/** The dealer that orders through its portal. */
export const dealerCustomerId = 9

const partnerStaff: Person[] = [
  {
    id: 101,
    username: 'supplier',
    name: suppliers[0]!.contact,
    deptId: 0,
    department: '',
    roles: ['supplier'],
    phone: suppliers[0]!.phone,
    email: 'supplier@example.com',
    supplierId: suppliers[0]!.id,
  },
  {
    id: 102,
    username: 'dealer',
    name: customers[dealerCustomerId - 1]!.contact,
    deptId: 0,
    department: '',
    roles: ['dealer'],
    phone: customers[dealerCustomerId - 1]!.phone,
    email: 'dealer@example.com',
    customerId: dealerCustomerId,
  },
]

export const people: Person[] = [...staff, ...partnerStaff]

export const roleName = (code: string): string => roles.find((role) => role.code === code)?.name ?? code

export function personById(id: number): Person | undefined {
  return people.find((person) => person.id === id)
}

// The company that the demo server plays: its people, departments and business partners. Everything else refers
// to them by id, so a customer has one name and one address wherever it shows up.

export interface Department {
  id: number
  /** 0 for a top-level department. */
  parentId: number
  name: string
  /**
   * Id of a person. The ids in `departmentRows` are positions in `staffRows`, counted from 1.
   */
  leaderId: number | null
}

export interface Person {
  id: number
  username: string
  name: string
  /**
   * 0 for the people of a supplier or dealer, which matches no department.
   */
  deptId: number
  /**
   * The department's name, copied in when the module loads. Changing a department's name or a
   * person's `deptId` later does not update it.
   */
  department: string
  /** Role keys; their names are in `roles`. */
  roles: string[]
  phone: string
  email: string
  /** Set for the people of a supplier or of a dealer: they see their portal only. */
  supplierId?: number
  /**
   * The dealer's counterpart of `supplierId`. `partnerPerson` sets exactly one of the two, and
   * staff have neither.
   */
  customerId?: number
}

/**
 * One shape for suppliers and customers. Both lists number their ids from 1, so an id means
 * nothing without knowing which list it belongs to.
 */
export interface Company {
  id: number
  /**
   * The list's prefix and the id padded to four digits, as in S0003 or C0012.
   */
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

/**
 * Ids follow the order of the rows, from 1 for `admin` to 15 for `dealer`. Add new roles at the
 * end, or the later ones change their ids.
 */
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

/**
 * A parent is named by the id in the first column, and a leader by position in `staffRows`: leader
 * 14 is the fourteenth row there, `warehouse`.
 */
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

/**
 * The position of a row is the person's id, so a row inserted in the middle shifts everyone after
 * it and gives departments the wrong leaders. Several roles are separated by spaces.
 */
const staffRows: [username: string, name: string, deptId: number, roles: string][] = [
  ['admin', '沈嘉禾', 16, 'admin'],
  ['luyuan', '陆远', 1, 'gm'],
  ['sales', '林晓彤', 3, 'sales'],
  ['zhouming', '周明轩', 2, 'sales'],
  ['chenyue', '陈悦', 3, 'sales'],
  ['huangzt', '黄梓涛', 4, 'sales'],
  ['wuqian', '吴倩', 4, 'sales'],
  ['xuwei', '许巍', 5, 'purchaser'],
  ['buyer', '何静', 5, 'purchaser'],
  ['zhengkai', '郑凯', 6, 'planner workshop'],
  ['planner', '宋雨', 7, 'planner'],
  ['dengjun', '邓军', 8, 'workshop'],
  ['panlei', '潘磊', 9, 'workshop'],
  ['warehouse', '赵国强', 10, 'warehouse'],
  ['fangmin', '方敏', 10, 'warehouse'],
  ['caiwen', '蔡文', 11, 'quality'],
  ['tangli', '唐莉', 11, 'quality'],
  ['yuhong', '余红', 12, 'accountant'],
  ['accountant', '江帆', 12, 'accountant'],
  ['shixin', '石欣', 12, 'cashier'],
  ['hr', '邱岚', 13, 'hr'],
  ['maoyi', '毛艺', 13, 'hr'],
  ['guochen', '郭辰', 14, 'staff'],
  ['duanyi', '段毅', 14, 'staff'],
  ['weiran', '魏然', 15, 'pm'],
  ['longfei', '龙飞', 15, 'staff'],
  ['renxue', '任雪', 8, 'staff'],
  ['baiyang', '白杨', 8, 'staff'],
]

/**
 * Everybody here also gets the `staff` role, and the Set drops the duplicate for rows that already
 * name it: 'planner workshop' becomes planner, workshop, staff, while 'staff' stays a single role.
 * A `deptId` without a row in `departmentRows` makes the module throw while loading.
 */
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

/**
 * Numbers the rows from 1 and derives code, phone and tax number from that position. The digit
 * chosen by the prefix, 1 for S and 2 for anything else, keeps the generated numbers of suppliers
 * and customers apart.
 */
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

/**
 * `partnerStaff` picks the first and the tenth row by index, so moving these rows changes which
 * supplier a portal account belongs to.
 */
export const suppliers = companies('S', [
  ['无锡恒芯电子有限公司', '顾洋', '江苏省无锡市新吴区新华路 18 号'],
  ['东莞锐铭五金制品有限公司', '梁志成', '广东省东莞市长安镇振安东路 66 号'],
  ['宁波海固塑胶有限公司', '叶青', '浙江省宁波市北仑区大港四路 9 号'],
  ['深圳联创线缆有限公司', '谭伟', '广东省深圳市宝安区福海大道 120 号'],
  ['上海亿达包装材料有限公司', '俞敏', '上海市嘉定区外冈镇恒飞路 35 号'],
  ['常州精工电机有限公司', '汤波', '江苏省常州市武进区凤栖路 27 号'],
  ['厦门明视光电有限公司', '苏琳', '福建省厦门市集美区软件园三期 8 号楼'],
  ['苏州通达物流有限公司', '金晖', '江苏省苏州市工业园区现代大道 201 号'],
  ['昆山晟捷精密模具有限公司', '庄凯', '江苏省昆山市玉山镇元丰路 232 号'],
  ['深圳芯源微电子有限公司', '丁慧', '广东省深圳市南山区高新南七道 12 号'],
  ['杭州感知传感技术有限公司', '柳思远', '浙江省杭州市滨江区江虹路 459 号'],
  ['惠州宏泰电路板有限公司', '邱志强', '广东省惠州市仲恺高新区惠风七路 31 号'],
  ['温州正鑫电气配件有限公司', '林海', '浙江省温州市乐清市柳市镇长虹工业区 6 号'],
  ['天津北方铜材有限公司', '高建国', '天津市北辰区高端园永进道 88 号'],
  ['合肥科润自动化设备有限公司', '方磊', '安徽省合肥市蜀山区湖光路 1299 号'],
  ['佛山顺达纸箱有限公司', '何美玲', '广东省佛山市顺德区北滘镇工业大道 25 号'],
  ['成都迅联通信模块有限公司', '蒋雯', '四川省成都市双流区西航港大道 480 号'],
  ['苏州安准检测技术有限公司', '施文静', '江苏省苏州市吴中区越溪街道北官渡路 50 号'],
  ['青岛瑞特化工有限公司', '于洋', '山东省青岛市城阳区春阳路 167 号'],
  ['上海申捷国际货运代理有限公司', '陆敏华', '上海市浦东新区外高桥富特西一路 139 号'],
])

/**
 * The order matters twice: the ninth row has to match `dealerCustomerId`, and the last name
 * containing 经销, now the twenty-first row, gets the second dealer account.
 */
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
  ['苏州工业园区恒温科技有限公司', '董雪', '江苏省苏州市工业园区星湖街 328 号'],
  ['宁波港城机电安装有限公司', '应伟', '浙江省宁波市鄞州区首南西路 68 号'],
  ['合肥徽光智慧楼宇有限公司', '程浩', '安徽省合肥市高新区望江西路 800 号'],
  ['深圳湾区物业科技有限公司', '郭婷', '广东省深圳市福田区深南大道 6008 号'],
  ['东莞松湖净化工程有限公司', '曾庆', '广东省东莞市松山湖园区工业西路 14 号'],
  ['南宁绿城暖通工程有限公司', '韦春燕', '广西壮族自治区南宁市青秀区民族大道 136 号'],
  ['天津滨海能源管理有限公司', '尹波', '天津市滨海新区第三大街 51 号'],
  ['郑州中原冷暖设备有限公司', '贺军', '河南省郑州市金水区花园路 59 号'],
  ['长沙湘江智控系统有限公司', '欧阳倩', '湖南省长沙市岳麓区麓谷大道 627 号'],
  ['重庆山城楼宇自控有限公司', '冉涛', '重庆市渝北区金开大道 1003 号'],
  ['沈阳北方暖通经销有限公司', '佟丽', '辽宁省沈阳市和平区南京南街 197 号'],
  ['Baltic Climate Systems OÜ', 'Mart Tamm', 'Sadama 5, Tallinn'],
])

/** The dealer that orders through its portal. */
export const dealerCustomerId = 9

/**
 * Builds a portal account from the company's contact and phone. It gets the one partner role
 * without `staff`, and the computed key at the end leaves the other company id absent.
 */
function partnerPerson(id: number, username: string, role: 'supplier' | 'dealer', company: Company): Person {
  return {
    id,
    username,
    name: company.contact,
    deptId: 0,
    department: '',
    roles: [role],
    phone: company.phone,
    email: `${username}@example.com`,
    [role === 'supplier' ? 'supplierId' : 'customerId']: company.id,
  }
}

/**
 * Ids start at 101 to stay clear of the staff, who take 1 to 28. The second dealer is searched
 * from the end, because a search from the start would find customer 9 again.
 */
const partnerStaff: Person[] = [
  partnerPerson(101, 'supplier', 'supplier', suppliers[0]!),
  partnerPerson(102, 'dealer', 'dealer', customers[dealerCustomerId - 1]!),
  partnerPerson(103, 'supplier2', 'supplier', suppliers[9]!),
  partnerPerson(
    104,
    'dealer2',
    'dealer',
    customers.findLast(({ name }) => name.includes('经销'))!,
  ),
]

/**
 * Ids have a gap between 28 and 101, so find a person by id and not by index.
 */
export const people: Person[] = [...staff, ...partnerStaff]

/**
 * An unknown code comes back unchanged, so there is always something to show.
 */
export const roleName = (code: string): string => roles.find((role) => role.code === code)?.name ?? code

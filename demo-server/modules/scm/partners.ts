/*
 * Keeps the customers and suppliers: their demo records, their pages and their import. Both kinds
 * run through the same settings and the same import, and differ in their defaults and in what
 * happens on removal. New records get their defaults underneath the values sent, whether they come
 * from the form or from an import. Before a partner is removed a signal goes out, and a listener
 * that throws keeps the record. Customers also follow their salesperson: when work is handed over,
 * they change owner.
 */
import type { Customer, PartnerKind, PartnerOption, Supplier } from '../../../src/api/scm/partner.ts'
import type { ImportResult, ImportRow } from '../../../src/utils/importRows.ts'
import { userName } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { moment } from '../../clock.ts'
import { defineModule, type Api, type Fields } from '../../module.ts'
import { customers as customerCompanies, suppliers as supplierCompanies, people } from '../../people.ts'
import { announce, defineSignal } from '../../signals.ts'
import { defineTable, type NewRow, type State, type Table } from '../../state.ts'
import { workHandedOver } from '../hr/staff.ts'
import { materials } from '../wms/catalogue.ts'

/**
 * The owner's name isn't stored but looked up whenever the customer is shown, so it follows a
 * change of the user's name.
 */
export type StoredCustomer = Omit<Customer, 'ownerName'> & { createTime?: string }

/** Modules whose documents name the customer refuse. */
export const customerRemoving = defineSignal<StoredCustomer>()

const salespeople = people.filter(({ roles }) => roles.includes('sales'))

/**
 * The callback may use regionOf and blankCustomer, constants declared further down, because it
 * doesn't run while the module is loading.
 */
export const customers = defineTable<StoredCustomer>(() =>
  customerCompanies.map((company, index) => {
    const region = regionOf(company.address)
    // The order of the tests matters: index 12 fits both and becomes VIP, while index 5 becomes
    // POTENTIAL. The level then sets the credit limit and the payment days. It sets the price
    // level too, unless the customer is a dealer, who gets 1 whatever the level.
    const level = index % 4 === 0 ? 'VIP' : index % 7 === 5 ? 'POTENTIAL' : 'NORMAL'
    const isDealer = company.name.includes('经销')
    return {
      ...company,
      ...blankCustomer(),
      level,
      region,
      channel: isDealer ? 'DEALER' : 'DIRECT',
      priceLevel: isDealer ? 1 : level === 'VIP' ? 3 : level === 'NORMAL' ? 2 : 0,
      creditLimit: { VIP: null, NORMAL: 300_000, POTENTIAL: 0 }[level],
      paymentDays: { VIP: 60, NORMAL: 30, POTENTIAL: 0 }[level],
      // What the demo's dealer orders reaches the salesperson whose account the sign-in page offers.
      ownerId: salespeople[isDealer ? 0 : index % salespeople.length]!.id,
      status: index === 15 ? 0 : 1,
      remark: index === 15 ? '已停止合作' : null,
      createTime: moment(index * 10 - 700),
    }
  }),
)

/**
 * The varying fields repeat by index, each with its own period: index 9 gets level B and 60
 * payment days. They stand after the blank supplier, whose values they replace.
 */
export const suppliers = defineTable<Supplier>(() =>
  supplierCompanies.map((company, index) => ({
    ...company,
    ...blankSupplier(),
    level: 'ABABCBAB'[index % 8]!,
    email: `${company.code.toLowerCase()}@example.com`,
    bankName: `${['中国工商银行', '中国建设银行', '招商银行'][index % 3]}${company.address.slice(0, 2)}分行`,
    bankAccount: `6222000000${String(100_000 + index * 137)}`,
    paymentDays: [30, 60, 45, 0][index % 4]!,
    status: index === 18 ? 0 : 1,
  })),
)

/** Whoever still refers to the supplier refuses. */
export const supplierRemoving = defineSignal<Supplier>()

/**
 * A pattern matches only at the start of the address, so a province named later in it, as in a
 * street name, doesn't count.
 */
const regions: [string, RegExp][] = [
  ['EAST', /^(上海|江苏|浙江|安徽|山东|福建|江西)/],
  ['SOUTH', /^(广东|广西|海南)/],
  ['NORTH', /^(北京|天津|河北|山西|内蒙古)/],
  ['CENTRAL', /^(河南|湖北|湖南)/],
  ['SOUTHWEST', /^(重庆|四川|贵州|云南|西藏)/],
  ['NORTHWEST', /^(陕西|甘肃|青海|宁夏|新疆)/],
  ['NORTHEAST', /^(辽宁|吉林|黑龙江)/],
]

/**
 * An address that starts with none of the listed provinces counts as overseas, and so does an
 * empty one.
 */
const regionOf = (address: string): string =>
  regions.find(([, names]) => names.test(address))?.[0] ?? 'OVERSEAS'

/** What a partner has when nobody says otherwise. */
const blankPartner = () => ({ level: null, paymentDays: 30, remark: null, status: 1 })
/**
 * Makes a new object at each call, so that no two records share one. The seed, the form and the
 * import all start from it.
 */
export const blankCustomer = () => ({
  ...blankPartner(),
  priceLevel: 0,
  creditLimit: null,
  channel: 'DIRECT' as const,
  region: null,
  ownerId: null,
})
const blankSupplier = () => ({ ...blankPartner(), email: null, bankName: null, bankAccount: null })

const labels = {
  code: ['编码', 'Code'],
  name: ['名称', 'Name'],
  level: ['等级', 'Level'],
  contact: ['联系人', 'Contact'],
  phone: ['电话', 'Phone'],
  address: ['地址', 'Address'],
  paymentDays: ['账期（天）', 'Payment days'],
  creditLimit: ['信用额度', 'Credit limit'],
} as const

/** What both kinds have in common. */
const shared = (kind: PartnerKind) => ({
  perms: `scm:${kind}`,
  labels,
  required: ['code' as const, 'name' as const],
  unique: ['code' as const],
  search: ['code' as const, 'name' as const],
  sort: (a: PartnerOption, b: PartnerOption) => a.code.localeCompare(b.code),
  log: `scm_${kind}`,
  // Names its fields one by one, so the credit limit and the bank account don't get into the lists
  // from which a partner is chosen.
  option: ({ id, code, name, level, contact, phone, address }: PartnerOption): PartnerOption => {
    return { id, code, name, level, contact, phone, address }
  },
})

/**
 * All rows or none: every code is checked before the first insert, so a corrected sheet can be
 * sent again as a whole.
 */
function serveImport<T extends Customer | Supplier | StoredCustomer>(
  { db, post }: Api,
  kind: PartnerKind,
  state: State<Table<T>>,
  blank: () => object,
): void {
  post<ImportResult, { rows: ImportRow[] }>(
    `/scm/${kind}/import`,
    ({ body: { rows }, say }) => {
      const table = db(state)
      const codes = new Set(table.rows.map(({ code }) => code))
      const errors = rows.flatMap(({ rowNum, data }) => {
        const code = String(data.code)
        const isTaken = codes.has(code)
        // Remembers the codes of the upload as well, so the second of two equal rows is refused
        // even when the table doesn't know the code yet.
        codes.add(code)
        return isTaken ? { rowNum, message: say(`编码 ${code} 已存在`, `Code ${code} already exists`) } : []
      })
      if (errors.length) return { imported: 0, errors }
      // The row's data stands last and wins over the defaults.
      for (const { data } of rows) table.insert({ ...blank(), ...data } as Fields as NewRow<T>)
      return { imported: rows.length, errors }
    },
    { perm: `scm:${kind}:add` },
  )
}

export default defineModule({
  name: 'scm',
  records: {
    scm_customer: ['/scm/customer', 'scm:customer:edit'],
    scm_supplier: ['/scm/supplier', 'scm:supplier:edit'],
  },
  listeners: [
    workHandedOver.listen(({ db }, { fromUserId, toUserId }) => {
      for (const customer of db(customers).rows)
        if (customer.ownerId === fromUserId) customer.ownerId = toUserId
    }),
  ],
  routes(api) {
    const { db, resource } = api

    resource('/scm/customer', customers, {
      ...shared('customer'),
      show: (row): Customer => ({ ...row, ownerName: userName(db, row.ownerId) || null }),
      // Without an old record this is a new one. The defaults are written into `values` itself,
      // beneath what was sent. Doing so on a change would reset fields that the request left out.
      check(values, old) {
        if (!old) Object.assign(values, { ...blankCustomer(), ...values })
      },
      // Documents are unknown here; the modules that keep them listen and refuse by throwing.
      removing: (customer, call) => announce(call, customerRemoving, customer),
    })
    serveImport(api, 'customer', customers, blankCustomer)

    resource('/scm/supplier', suppliers, {
      ...shared('supplier'),
      check(values, old) {
        if (!old) Object.assign(values, { ...blankSupplier(), ...values })
      },
      removing(supplier, call) {
        const { id, name } = supplier
        announce(call, supplierRemoving, supplier)
        // Materials name their usual supplier themselves, so this is asked here, after the
        // listeners have had their say.
        if (db(materials).rows.some(({ supplierId }) => supplierId === id)) {
          throw new Refusal(`还有物料由「${name}」供货，不能删除`, `"${name}" still supplies materials`)
        }
      },
    })
    serveImport(api, 'supplier', suppliers, blankSupplier)
  },
})

/*
 * Reads a single material, customer or supplier from a text. Each kind has its own labels;
 * recordIn does the reading they share and checks the name, then partnerIn or the material's read
 * adds its own checks and converts the numbers. Warnings don't stop the reading, and extracted
 * keeps the values as they were written.
 */
import type { State } from '../../state.ts'
import { customers, suppliers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'
import { labelledValues, numberIn, tableRows, type Labels, type Texts } from './documentText.ts'
import type { ExtractTarget, Reading } from './extractTarget.ts'

/**
 * A written label is lowercased and must equal one of the words between the bars, so these have to
 * be in lower case. If two fields had the same word, the first would get it.
 */
const MATERIAL = {
  code: '编码|物料编码|编号|料号|code|material code',
  name: '名称|物料名称|品名|name|material name',
  spec: '规格|规格型号|型号|spec|specification|model',
  unit: '单位|计量单位|unit',
  category: '分类|物料分类|类别|category',
  barcode: '条码|条形码|barcode',
  safetyStock: '安全库存|safety stock',
  refCost: '参考成本|成本|cost|reference cost',
  remark: '备注|说明|remark|note',
}

/**
 * SEMI has to stand before FINISHED: 半成品 also contains 成品, and the first pattern that fits
 * decides.
 */
const CATEGORIES = {
  RAW: /原材料|原料|raw/i,
  SEMI: /半成品|semi/i,
  FINISHED: /成品|finished/i,
  PACKING: /包装|pack/i,
  LOW_VALUE: /低值|易耗|consumable/i,
  OTHER: /其他|other/i,
}

const CUSTOMER = {
  code: '编码|编号|code',
  name: '名称|公司|公司名称|单位名称|客户|客户名称|name|company|customer',
  contact: '联系人|contact',
  phone: '电话|联系电话|手机|phone|tel|mobile',
  address: '地址|address',
  taxNo: '税号|纳税人识别号|统一社会信用代码|tax no|tax id',
  paymentDays: '账期|payment days',
  remark: '备注|remark|note',
}

/**
 * The spread comes first so that the supplier's own name labels replace the customer's; 客户 is no
 * label here.
 */
const SUPPLIER = {
  ...CUSTOMER,
  name: '名称|公司|公司名称|单位名称|供应商|供应商名称|name|company|supplier',
  email: '邮箱|电子邮箱|email|e-mail',
  bankName: '开户行|开户银行|bank',
  bankAccount: '账号|银行账号|account|bank account',
}

export const materialTarget: ExtractTarget = {
  key: 'wms.material',
  label: ['物料', 'Material'],
  form: 'material',
  route: '/wms/material',
  perm: 'wms:material:add',
  signs: /物料|品名|规格|分类|条码|安全库存|material|spec|category|barcode/gi,
  read(reading) {
    const { db, warn } = reading
    const read = recordIn(reading, MATERIAL, materials)
    // Codes are compared without regard to case, so abc-1 clashes with an existing ABC-1.
    if (!read.code) warn('code', '没有读到物料编码，请填写', 'No material code was found; enter one')
    else if (db(materials).rows.some(({ code }) => code.toLowerCase() === read.code!.toLowerCase())) {
      warn('code', `编码 ${read.code} 已存在`, `Code ${read.code} already exists`)
    }
    // A missing category fits no pattern and stays undefined without a warning; only a written one
    // that fits nowhere is reported.
    const category = Object.entries(CATEGORIES).find(([, words]) => words.test(read.category ?? ''))?.[0]
    if (read.category && !category) {
      warn(
        'category',
        `没有「${read.category}」这个分类，请选择`,
        `There is no category "${read.category}"; choose one`,
      )
    }
    return {
      extracted: read,
      data: { ...read, category, safetyStock: numberIn(read.safetyStock), refCost: numberIn(read.refCost) },
    }
  },
}

export const customerTarget: ExtractTarget = {
  key: 'scm.customer',
  label: ['客户', 'Customer'],
  form: 'customer',
  route: '/scm/customer',
  perm: 'scm:customer:add',
  signs: /客户|联系人|电话|地址|税号|customer|contact|phone|address/gi,
  read: (reading) => partnerIn(reading, CUSTOMER, customers),
}

export const supplierTarget: ExtractTarget = {
  key: 'scm.supplier',
  label: ['供应商', 'Supplier'],
  form: 'supplier',
  route: '/scm/supplier',
  perm: 'scm:supplier:add',
  signs: /供应商|联系人|电话|地址|税号|开户|supplier|contact|phone|address|bank/gi,
  read: (reading) => partnerIn(reading, SUPPLIER, suppliers),
}

/**
 * Only code and name are asked of a table, so partners and materials both fit.
 */
type Known = State<{ rows: readonly { code: string; name: string }[] }>

/**
 * The email check concerns suppliers only, since the customer's labels have no such field. A value
 * that fails a check still goes into the data, for the user to correct. Payment days written as
 * "30天" become 30.
 */
function partnerIn(reading: Reading, labels: Labels, known: Known) {
  const read = recordIn(reading, labels, known)
  if (read.taxNo && !/^[0-9A-Z]{15,20}$/.test(read.taxNo)) {
    reading.warn('taxNo', '税号的格式不对，请核对', 'The tax number looks wrong')
  }
  if (read.email && !/^[^\s@]+@[^\s@]+\.\w+$/.test(read.email)) {
    reading.warn('email', '邮箱的格式不对，请核对', 'The email address looks wrong')
  }
  return { extracted: read, data: { ...read, paymentDays: numberIn(read.paymentDays) } }
}

/** One record, from labelled values or from the first row of a table. */
function recordIn({ db, text, warn }: Reading, labels: Labels, known: Known): Texts {
  const rows = tableRows(text, labels)
  // The table's first row wins over labelled values, field by field. Its empty cells overwrite
  // nothing, because tableRows leaves them out, and without a table there is nothing to spread.
  const read = { ...labelledValues(text, labels), ...rows[0] }
  if (rows.length > 1) {
    warn(
      'name',
      `表格有 ${rows.length} 行，只读取了第一行`,
      `The table has ${rows.length} rows; only the first was read`,
    )
  }
  // Unlike the code of a material, a name must be equal to the letter, case included, to count as
  // a duplicate.
  const twin = db(known).rows.find(({ name }) => name === read.name)
  if (!read.name) warn('name', '没有读到名称，请写成「名称：…」', 'No name was found; write it as "Name: …"')
  else if (twin) warn('name', `已有同名记录 ${twin.code}`, `${twin.code} has the same name`)
  return read
}

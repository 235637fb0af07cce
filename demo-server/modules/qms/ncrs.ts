/*
 * Connects nonconformance reports to the menu, the approval process, stock and trade events, and
 * the HTTP routes. The routes read and check the request, then leave the work to ncrBook, which
 * changes the stored rows. A review may start the process declared here, whose end carries out the
 * disposition. Two listeners close the loop afterwards: an undone stock document can reopen a
 * scrapped report, and a posted purchase return can settle the reminders sent to buyers.
 */
import type { Ncr, NcrPayload, NcrReview } from '../../../src/api/qms/ncr.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { suppliers } from '../scm/partners.ts'
import { tradePosted } from '../scm/tradeBook.ts'
import { approver, choose, flow, head, otherwise, role, rule, when } from '../workflow/design.ts'
import { namesOfMaterial } from '../wms/catalogue.ts'
import { stockDocUndone } from '../wms/docBook.ts'
import { cancelNcr, keepFromScrap, raiseNcr, reviewNcr, settleReturns, workOrderByNo } from './ncrBook.ts'
import { ncrs, type StoredNcr } from './tables.ts'

/**
 * In the flow, the quality head approves first, and a SCRAP disposition then needs the general
 * manager as well. The other dispositions take the empty branch and end after the first approval.
 * The rule compares the stored code, so it must match the key used in DISPOSITIONS.
 */
export default defineModule({
  name: 'qms',
  codeRules: { qms_ncr: codeRule(['不合格品处理单', 'Nonconformance report'], 'NCR') },
  menus: {
    '/qms': [
      {
        id: 12003,
        name: ['不合格品处理', 'Nonconformances'],
        path: 'ncr',
        component: 'qms/ncr/index',
        icon: 'AlertOutlined',
        perms: 'qms:ncr:list',
        roles: ['quality'],
        buttons: {
          'qms:ncr:add': ['登记', 'Report'],
          'qms:ncr:edit': ['评审与取消', 'Review and cancel'],
          'qms:ncr:remove': ['删除', 'Delete'],
        },
      },
    ],
  },

  processes: [
    {
      key: 'qms_ncr',
      name: '不合格品处置审批',
      category: 'QUALITY',
      icon: 'AlertOutlined',
      document: '不合格品处理单',
      perm: 'qms:ncr:list',
      variables: [
        { field: 'disposition', label: '处置方式', type: 'SELECT', dictType: 'qms_disposition' },
        { field: 'responsibility', label: '责任方', type: 'SELECT', dictType: 'qms_responsibility' },
        { field: 'qty', label: '数量', type: 'NUMBER' },
        { field: 'description', label: '不合格描述', type: 'TEXTAREA' },
        { field: 'reviewOpinion', label: '评审意见', type: 'TEXTAREA' },
      ],
      flow: flow(
        approver('质量主管审批', head()),
        choose(
          '处置方式',
          when('报废', [rule('disposition', 'EQ', 'SCRAP')], approver('总经理审批', role('gm'))),
          otherwise(),
        ),
      ),
    },
  ],

  listeners: [
    stockDocUndone.listen(keepFromScrap),
    tradePosted.listen(({ db }, { doc }) => doc.kind === 'purchaseReturn' && settleReturns(db)),
  ],

  // The resource covers reading and deleting; creation, review and cancellation have their own
  // routes because each does more than store fields.
  routes({ db, post, resource }) {
    resource('/qms/ncr', ncrs, {
      // The forms of 8Ds and claims choose among the reports.
      perms: { read: ['qms:ncr:list', 'qms:capa:add', 'qms:claim:add'], write: 'qms:ncr:remove' },
      only: ['list', 'get', 'remove'],
      search: ['ncrNo', 'sourceNo', 'materialCode', 'materialName', 'supplierName'],
      // The hold ids are internal and are taken out of the answer. Material and supplier names are
      // looked up on each read, with null for a report that has no supplier.
      show: ({ holdIds: _ids, ...ncr }: StoredNcr): Ncr => ({
        ...ncr,
        ...namesOfMaterial(db, ncr.materialId),
        supplierName: db(suppliers).find(ncr.supplierId)?.name ?? null,
      }),
      // Returning without an error permits the deletion. Reports raised by an inspection are
      // refused in every status, as are handmade ones under approval or done.
      removing({ source, status, ncrNo }) {
        if (source !== 'INSPECTION' && (status === 'OPEN' || status === 'CANCELLED')) return
        throw new Refusal(`${ncrNo} 不能删除`, `${ncrNo} cannot be deleted`)
      },
    })
    post<number, NcrPayload>(
      '/qms/ncr',
      (call) => {
        // Fields are picked one by one, so a status or holdIds sent in the body does not reach the
        // stored report.
        const { source, materialId, qty, batchNo, supplierId, defectType, description } = call.body
        if (source === 'INSPECTION') throw new Refusal('该来源由检验单生成', 'Inspections raise such reports')
        // A number of blanks counts as none: "  " becomes null and needs no work order.
        const woNo = call.body.woNo?.trim() || null
        // A handmade report holds no stock, so its empty holdIds make a later SCRAP or CONCESSION
        // touch no holds.
        const origin = {
          woNo,
          woId: workOrderByNo(db, woNo)?.id ?? null,
          sourceNo: woNo,
          inspNo: null,
          holdIds: [],
        }
        return raiseNcr(call, {
          source,
          materialId,
          qty,
          batchNo,
          supplierId,
          defectType,
          description,
          ...origin,
        }).id
      },
      { perm: 'qms:ncr:add' },
    )
    const reviewing = { perm: 'qms:ncr:edit' }
    // The answer is true while the disposition waits for approval and false once it has been
    // carried out.
    post<boolean, NcrReview>(
      '/qms/ncr/:id/review',
      (call) => reviewNcr(call, db(ncrs).get(call.id), call.body),
      reviewing,
    )
    post('/qms/ncr/:id/cancel', (call) => cancelNcr(call, db(ncrs).get(call.id)), reviewing)
  },
})

/*
 * Makes inspections available over HTTP and adds them to the trace of a purchase order. The rules
 * sit in inspectionBook.ts: drafting, editing, confirming and the check before removal are handed
 * on to it with the caller. The trace listener reads the stored inspections and changes none of
 * them.
 */
import type { InspectionPayload } from '../../../src/api/mes/inspection.ts'
import { defineModule } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { orderTraced } from '../scm/orderTrace.ts'
import { namesOfMaterial } from '../wms/catalogue.ts'
import { confirmInspection, draftInspection, editInspection, expectUnconfirmed } from './inspectionBook.ts'
import { inspections, type StoredInspection } from './tables.ts'

export default defineModule({
  name: 'qms',
  codeRules: { mes_qc: codeRule(['检验单', 'Inspection'], 'QC') },
  menus: {
    '/qms': [
      {
        id: 12002,
        name: ['质量检验', 'Inspections'],
        path: 'inspection',
        component: 'qms/inspection/index',
        icon: 'ExperimentOutlined',
        perms: 'mes:qc:list',
        roles: ['quality'],
        buttons: {
          'mes:qc:add': ['新增', 'Add'],
          'mes:qc:edit': ['编辑与确认', 'Edit and confirm'],
          'mes:qc:remove': ['删除', 'Delete'],
        },
      },
    ],
  },

  listeners: [
    orderTraced.listen(({ db }, { kind, docs, trace }) => {
      if (kind !== 'purchase') return
      // Both numbers of a document are collected, because an inspection may name either the
      // receipt or its stock document.
      const numbers = new Set(docs.flatMap(({ docNo, wmsDocNo }) => [docNo, wmsDocNo]))
      trace.inspections = db(inspections).rows.flatMap(
        ({ id, inspNo, sourceNo, materialId, inspectQty, status, result, inspectDate }) => {
          // The test for a missing source comes first: such an inspection belongs to no document
          // and must not match one that lacks a number.
          if (!sourceNo || !numbers.has(sourceNo)) return []
          const { materialName } = namesOfMaterial(db, materialId)
          // A draft already has a computed result, but it can still change, so it is shown as null
          // until confirmed.
          return {
            id,
            inspNo,
            sourceNo,
            materialName,
            inspectQty,
            inspectDate,
            result: status === 'DRAFT' ? null : result,
          }
        },
      )
    }),
  ],

  routes({ db, post, put, resource }) {
    resource('/mes/inspection', inspections, {
      perms: 'mes:qc',
      only: ['list', 'get', 'remove'],
      search: ['inspNo', 'sourceNo', 'materialCode', 'materialName'],
      date: 'inspectDate',
      // Rows leave out the measurements, which can be long, and the movement ids, which serve
      // confirmInspection only. The items come back in the detail.
      show: ({ items: _items, movementIds: _ids, ...row }: StoredInspection) => ({
        ...row,
        ...namesOfMaterial(db, row.materialId),
      }),
      detail: ({ items }) => ({ items }),
      removing: expectUnconfirmed,
      actions: { confirm: (inspection, call) => confirmInspection(call, inspection) },
    })
    post<number, InspectionPayload>('/mes/inspection', (call) => draftInspection(call, call.body).id, {
      perm: 'mes:qc:add',
    })
    // Needs no status check here, since editInspection refuses by itself what is no longer a
    // draft.
    put<void, InspectionPayload>(
      '/mes/inspection/:id',
      (call) => editInspection(call, db(inspections).get(call.id), call.body),
      { perm: 'mes:qc:edit' },
    )
  },
})

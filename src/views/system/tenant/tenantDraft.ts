/*
 * Holds a tenant while it is created or edited and builds the bodies to send. Both bodies start
 * from toTenantBody, which strips what isn't editable; creating then adds the administrator and,
 * in template mode, the menus.
 */
import type { NewTenant, TenantBody, TenantRecord } from '@/api/system/tenant'
import { STATUS_ENABLED } from '@/utils/constants'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

/**
 * The mode exists in the form alone and decides whether the package or the menus count.
 */
export type TenantDraft = Partial<TenantRecord> & Required<NewTenant> & { mode: 'template' | 'package' }

export const emptyTenant = (): TenantDraft => ({
  name: '',
  platform: false,
  mode: 'template',
  packageId: null,
  menuIds: [],
  templateName: '',
  contactName: '',
  contactPhone: '',
  expireTime: null,
  accountLimit: null,
  adminUsername: '',
  adminPassword: '',
  status: STATUS_ENABLED,
  remark: '',
})

/**
 * Whatever isn't listed is sent. A new field that serves the form alone must be added here, or it
 * ends up in the body.
 */
const NOT_IN_BODY = new Set([
  'id',
  'platform',
  'packageName',
  'accountCount',
  'adminUserId',
  'createTime',
  'updateTime',
  'mode',
  'menuIds',
  'templateName',
  'adminUsername',
  'adminPassword',
])

/** Fields of the server's that the form doesn't know go back as they came. */
export function toTenantBody(draft: TenantDraft): TenantBody {
  const fields = Object.entries(draft).filter(([name]) => !NOT_IN_BODY.has(name))
  // These come after the spread so that they win: a cleared date may be an empty string and is
  // sent as null.
  return {
    ...(Object.fromEntries(fields) as unknown as TenantBody),
    packageId: draft.packageId ?? null,
    expireTime: draft.expireTime || null,
    accountLimit: draft.accountLimit ?? null,
  }
}

export function toNewTenant(draft: TenantDraft): NewTenant {
  const { mode, menuIds, templateName, adminUsername, adminPassword } = draft
  const tenant = { ...toTenantBody(draft), adminUsername, adminPassword }
  // The menus and the template name are left out here, as the package stands for them.
  if (mode === 'package') return tenant
  return {
    ...tenant,
    packageId: null,
    menuIds,
    templateName: templateName || translate('system.tenant.custom'),
  }
}

/**
 * A tenant without a date never expires; one whose time is exactly now has expired.
 */
export const hasExpired = ({ expireTime }: Pick<TenantBody, 'expireTime'>): boolean =>
  Boolean(expireTime) && !zonedDate(expireTime).isAfter(zonedDate())

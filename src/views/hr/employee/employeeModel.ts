/*
 * Defines the model behind the employee form, its starting values, its rules and its conversion
 * into what the server receives. The model mixes the fields of the employee record with those of a
 * login and with names for display. On saving, the record's fields are picked out again and the
 * login's go into a separate account, if one is to be sent.
 */
import type { FormProps } from 'antdv-next'
import type { Employee, EmployeeFields, EmployeePayload, UserAccount } from '@/api/hr/employee'
import { EmployeeStatus } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { codeRules, mustBeEmail, notBlank, required } from '@/utils/formRules'
import { translate } from '@/utils/i18n'
import type { LoginModel } from './accounts'

export type EmployeeModel = EmployeeFields &
  LoginModel &
  Partial<Pick<Employee, 'id' | 'deptName' | 'positionName' | 'shiftName'>>

/**
 * Made anew on each call, so forms share no object and the entry date is that day's. Its keys also
 * decide what toEmployeePayload sends: a field missing here is left out of the payload.
 */
const emptyFields = (): EmployeeFields => ({
  empNo: '',
  name: '',
  gender: 'M',
  birthDate: null,
  idCard: '',
  phone: '',
  email: '',
  education: null,
  deptId: null,
  positionId: null,
  userId: null,
  shiftId: null,
  shiftEffectiveDate: null,
  empType: 'FULL_TIME',
  status: EmployeeStatus.PROBATION,
  entryDate: getTodayDate(),
  regularDate: null,
  address: '',
  emergencyContact: '',
  emergencyPhone: '',
  remark: '',
  workStartDate: null,
})

export const emptyEmployee = (): EmployeeModel => ({ ...emptyFields(), roleIds: [], password: '' })

/** The new record of somebody who can sign in already. */
export function employeeFromAccount(account: UserAccount): Partial<EmployeeModel> {
  // The username serves as the employee number only if it has 1 to 32 letters, digits, underscores
  // or hyphens: li_01 is taken over, li.01 leaves the number blank. The entry date is null instead
  // of today, so the required rule makes somebody fill it in.
  const { id, username, nickname, deptId, phone, email, roleIds } = account
  return {
    userId: id,
    name: nickname || username,
    empNo: /^[A-Za-z0-9_-]{1,32}$/.test(username) ? username : '',
    deptId,
    phone: phone ?? '',
    email,
    entryDate: null,
    roleIds: roleIds ?? [],
  }
}

export function toEmployeePayload(form: EmployeeModel, canManageAccounts: boolean): EmployeePayload {
  // Types are gone at run time, so the keys of an empty record stand in for the list of fields.
  const names = Object.keys(emptyFields()) as (keyof EmployeeFields)[]
  // Blank texts are sent as null. The same would happen to 0 and false, so a field in which these
  // have a meaning needs other treatment.
  const fields = Object.fromEntries(
    names.map((name) => [name, form[name] || null]),
  ) as unknown as EmployeeFields
  // The date of somebody who begins without probation is the server's to set, not the plan typed before.
  if (!form.id && form.status !== EmployeeStatus.PROBATION) fields.regularDate = null
  // Leaves the account out altogether for an existing employee when the user has no right to it.
  if (form.id && !canManageAccounts) return fields
  // A new employee comes here even without the right, and then the password is passed on but the
  // roles are not.
  const account = {
    password: form.password || undefined,
    roleIds: canManageAccounts ? form.roleIds : undefined,
  }
  return { ...fields, account }
}

/**
 * The card number may be empty, or 17 digits followed by a digit or X. A phone has 6 to 20 digits
 * after an optional plus: +123456 passes, 12345 does not.
 */
export const employeeRules = (): FormProps['rules'] => ({
  empNo: codeRules('hr.employee.empNoRequired', 'hr.position.codePattern'),
  name: [notBlank('hr.employee.nameRequired')],
  idCard: [{ pattern: /^$|^\d{17}[\dXx]$/, message: translate('hr.employee.idCardInvalid') }],
  phone: [
    notBlank('hr.employee.phoneRequired'),
    { pattern: /^\+?\d{6,20}$/, message: translate('common.rule.phone') },
  ],
  email: mustBeEmail(),
  deptId: [required('hr.employee.deptRequired')],
  entryDate: [required('hr.employee.entryDateRequired')],
})

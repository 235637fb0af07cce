import { getAccountScopes, listAccountOptions, listAllAccounts } from '@/api/fin/account'
import { cache } from '@/utils/cache'

// Pickers and pages that open together share one answer.

export const loadLeafAccounts = () => cache('accounts-leaf', listAccountOptions)

export const loadAllAccounts = () => cache('accounts-all', listAllAccounts)

export const loadAccountScopes = () => cache('account-scopes', getAccountScopes)

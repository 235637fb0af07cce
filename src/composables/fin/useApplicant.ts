import { useUserStore } from '@/stores/user'

interface Applicant {
  userId: number | null
  deptId: number | null
}

/** Whose claims or loans the user may enter and change: their own, and with the right to pay everybody's. */
export function useApplicant(payPerm: 'fin:claim:pay' | 'fin:loan:pay') {
  const store = useUserStore()
  const canPay = store.hasPerm(payPerm)

  return {
    canPay,
    ownId: Number(store.user?.id),
    ownName: store.displayName,
    isOwnDraft: ({ status, userId }: { status: string; userId: number }) =>
      status === 'DRAFT' && (canPay || String(userId) === String(store.user?.id)),
    /** Null leaves it to the server, which takes the signed-in user and their department. */
    applicantOf: ({ userId = null, deptId = null }: Partial<Applicant>): Applicant =>
      canPay ? { userId, deptId } : { userId: null, deptId: null },
  }
}

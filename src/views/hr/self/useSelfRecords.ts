/*
 * Loads what an employee sees about themselves: the profile first, then leaves, payslips,
 * trainings and appraisals. The profile decides about the rest, as the lists wait until it shows
 * an employee record. Appraisals need only a profile, because someone without an employee record
 * may still have reviews to give.
 */
import { computed, onActivated, shallowRef } from 'vue'
import { listSelfLeaves } from '@/api/hr/leave'
import {
  getSelfProfile,
  listSelfAppraisals,
  listSelfPayslips,
  listSelfReviews,
  listSelfTrainings,
  type SelfProfile,
} from '@/api/hr/self'
import { loadAll, useLoader } from '@/composables/useLoader'
import { allPages } from '@/composables/listAnswer'
import { roundTo, toNumber } from '@/utils/number'

/** The user's profile and lists. Each loads and fails on its own. */
export function useSelfRecords() {
  /** Outlasts a failed reload, which would otherwise take the whole page with it. */
  const profile = shallowRef<SelfProfile>()
  const profileLoader = useLoader(getSelfProfile, undefined, {
    onLoaded: (loaded) => (profile.value = loaded),
  })
  // Reads the kept profile and not the loader's data, so a failed reload does not turn an employee
  // into a stranger.
  const isEmployee = computed(() => Boolean(profile.value?.employee))
  // They may come back from making it.
  onActivated(() => {
    // Once an employee record is there, returning to the page asks for nothing here. Before the
    // first profile has arrived there is nothing to repeat either.
    if (profile.value && !isEmployee.value) void profileLoader.reload()
  })
  // Rounding removes the remainder of binary fractions: 5 − 4.9 gives 0.1. Days used beyond the
  // allowance show as 0, not as a negative number.
  const annualLeft = computed(() =>
    Math.max(0, roundTo(toNumber(profile.value?.annualDays) - toNumber(profile.value?.annualUsedDays), 1)),
  )
  // Each call makes a loader of its own, so one list can fail while the others stand.
  const ownList = <Row>(list: () => Promise<Row[]>) =>
    useLoader(list, undefined, { when: () => isEmployee.value, shared: true })

  return {
    profile,
    profileLoader,
    isEmployee,
    annualLeft,
    leaves: ownList(listSelfLeaves),
    payslips: ownList(listSelfPayslips),
    trainings: ownList(listSelfTrainings),
    appraisals: useLoader(loadAppraisals, () => profile.value && { withOwn: isEmployee.value }, {
      shared: true,
    }),
  }
}

async function loadAppraisals({ withOwn }: { withOwn: boolean }) {
  // Without an employee record the second part is an empty list and no request is made for it.
  const [reviews, own] = await loadAll([
    allPages(listSelfReviews),
    withOwn ? allPages(listSelfAppraisals) : [],
  ])
  return { reviews, own }
}

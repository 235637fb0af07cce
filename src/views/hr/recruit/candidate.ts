/*
 * Answers what a candidate's stage still permits, and words the education and the expected salary
 * for display.
 */
import type { Candidate } from '@/api/hr/candidate'
import type { DictItem } from '@/api/system/dict'
import { findDictItem } from '@/composables/useDict'
import { CandidateStage } from '@/enums'
import { joinWords } from '@/utils/format'
import { formatMoney } from '@/utils/number'

export const isUndecided = ({ stage }: Candidate) =>
  stage !== CandidateStage.HIRED && stage !== CandidateStage.REJECTED

/**
 * Narrower than isUndecided: a stage between the interview and the decision is undecided, yet not
 * interviewable.
 */
export const isInterviewable = ({ stage }: Candidate) =>
  stage === CandidateStage.NEW || stage === CandidateStage.INTERVIEW

export const educationText = ({ education, school }: Candidate, levels: DictItem[]) =>
  joinWords(findDictItem(levels, education)?.label, school)

/**
 * Null, zero and text that is no number all become null before formatting.
 */
export const expectedSalaryText = (amount: number | null) => formatMoney(Number(amount) || null)

import type { ProcessModel } from '@/api/workflow/model'

/** Bound to one kind of business document, so that only its design may change. */
export const isBuiltInModel = ({
  builtIn,
  businessName,
  business,
}: Partial<Pick<ProcessModel, 'builtIn' | 'businessName' | 'business'>>) =>
  Boolean(builtIn || businessName || business)

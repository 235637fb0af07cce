import { shallowReactive } from 'vue'

type Load = () => Promise<unknown>

/** What the screen lacks because its request failed, by whose it is, with the way to ask again. */
const loads = shallowReactive(new Map<unknown, Load>())

export const noteFailedLoad = (owner: unknown, again: Load): void => void loads.set(owner, again)

/** When the owner asks again, has its answer or is gone. */
export const forgetFailedLoad = (owner: unknown): void => void loads.delete(owner)

export const hasFailedLoads = (): boolean => loads.size > 0

/** One retry brings back all that is missing, such as options and dictionaries, which have no button of their own. */
export async function retryFailedLoads(): Promise<void> {
  await Promise.allSettled([...loads.values()].map((again) => again()))
}

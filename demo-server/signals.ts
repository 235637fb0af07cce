// How a module hears of what happens in another one, which needn't know of it:
//
//     export const orderApproved = defineSignal<Order>()          // the owner
//     announce(by, orderApproved, order)
//
//     listeners: [orderApproved.listen((by, order) => …)]         // in any module
//
// Listeners run at once, as part of the request: one that refuses refuses all of it.
import { loadedModules, type Listener } from './module.ts'
import type { Actor } from './user.ts'

export interface Signal<News> {
  listen: (hear: (by: Actor, news: News) => void) => Listener
}

export function defineSignal<News>(): Signal<News> {
  const signal: Signal<News> = { listen: (hear) => ({ signal, hear }) }
  return signal
}

export function announce<News>(by: Actor, signal: Signal<News>, news: NoInfer<News>): void {
  for (const { listeners = [] } of by.db(loadedModules)) {
    for (const listener of listeners) if (listener.signal === signal) listener.hear(by, news as never)
  }
}

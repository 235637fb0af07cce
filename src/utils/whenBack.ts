import { onScopeDispose } from 'vue'

/** Browsers keep a page that was left for another site, and Back shows it as it was: still waiting for that site. */
export function whenBack(run: () => void): void {
  const listen = ({ persisted }: PageTransitionEvent) => persisted && run()
  addEventListener('pageshow', listen)
  onScopeDispose(() => removeEventListener('pageshow', listen))
}

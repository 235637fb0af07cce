export const whenIdle = () => new Promise<void>((resolve) => requestIdleCallback(() => resolve()))

declare global {
  interface Window {
    /** Ends a clock in the frame that has just begun: once it is drawn, before whatever else waits, such as a message. */
    painted: () => Promise<void>
  }
}

/** Runs in every page before the application. */
export function definePainted(): void {
  window.painted = () => scheduler.postTask(() => {}, { priority: 'user-blocking' })
}

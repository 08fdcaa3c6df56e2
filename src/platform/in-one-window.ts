/** Does something in one window at a time; the next one begins when that is done or closed. */
export async function inOneWindow(name: string, signal: AbortSignal, action: () => Promise<void>): Promise<void> {
  // Browsers have locks on secure pages only.
  const locks = globalThis.navigator.locks as LockManager | undefined
  if (!locks) return action()
  await locks.request(name, { signal }, action)
}

/** Whether some window does just now what has a name that begins so, as far as browsers tell. */
export async function isDoneInSomeWindow(name: string): Promise<boolean> {
  const locks = globalThis.navigator.locks as LockManager | undefined
  const { held = [] } = (await locks?.query()) ?? {}
  return held.some((lock) => lock.name?.startsWith(name))
}

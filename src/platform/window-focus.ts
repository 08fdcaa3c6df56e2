/** Calls back whenever the user comes to this window; gives the way to stop. */
export function onWindowFocus(listener: () => void): () => void {
  globalThis.window?.addEventListener('focus', listener)
  return () => globalThis.window?.removeEventListener('focus', listener)
}

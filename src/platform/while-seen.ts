import { useSyncExternalStore } from 'react'

const interval = 10_000

/** Calls back again and again while the page can be seen, and whenever the user or the connection comes back; gives the way to stop. */
export function whileSeen(callback: () => void): () => void {
  const tell = () => {
    if (!document.hidden) callback()
  }
  const timer = setInterval(tell, interval)
  window.addEventListener('focus', tell)
  window.addEventListener('online', tell)
  document.addEventListener('visibilitychange', tell)
  return () => {
    clearInterval(timer)
    window.removeEventListener('focus', tell)
    window.removeEventListener('online', tell)
    document.removeEventListener('visibilitychange', tell)
  }
}

/** What changes with time alone, such as how long ago something was: it stays true on a page that nobody touches. */
export const useTimely = <Told extends string | number>(tell: () => Told): Told => useSyncExternalStore(whileSeen, tell)

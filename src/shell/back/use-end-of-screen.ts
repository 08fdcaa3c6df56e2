import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'

/**
 * Closes what the frame shows over a screen once somebody leaves that: the browser's Back button would otherwise change the
 * screen unseen. What they open while the next one loads stays, though that may bring a frame of its own. `close` stays the
 * same function.
 */
export function useEndOfScreen(close: () => void): void {
  const { history } = useRouter()
  useEffect(() => {
    const begun = history.location.pathname
    let screen = begun
    const stop = history.subscribe(({ location: { pathname } }) => {
      if (pathname !== screen) close()
      screen = pathname
    })
    return () => {
      stop()
      if (screen === begun) close()
    }
  }, [history, close])
}

import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'

/**
 * Closes what the frame shows over a screen once somebody leaves that: the browser's Back button would otherwise change the
 * screen unseen. What they open while the next one loads stays, though that may bring a frame of its own. `close` stays the
 * same function.
 */
export function useEndOfScreen(close: () => void): void {
  const router = useRouter()
  useEffect(() => {
    const { history } = router
    let screen = history.location.pathname
    const stop = history.subscribe(({ location: { pathname } }) => {
      if (pathname !== screen) close()
      screen = pathname
    })
    return () => {
      stop()
      // The gate may take the frame away as well, and nobody is on the way to another screen.
      if (router.state.resolvedLocation?.pathname === screen) close()
    }
  }, [router, close])
}

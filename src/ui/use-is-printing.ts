import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'

/** How many there are of what is printed in place of the screen. */
let pages = 0

/**
 * Whether the page is being printed: it is printed as it stands when `beforeprint` ends. With `ofScreen`, only where the
 * screen itself is, and no `PrintedPage` in its place.
 */
export function useIsPrinting(ofScreen = false): boolean {
  const [isPrinting, setPrinting] = useState(false)
  useEffect(() => {
    const own = Number(!ofScreen)
    pages += own
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('beforeprint', () => flushSync(() => setPrinting(!ofScreen || pages === 0)), { signal })
    window.addEventListener('afterprint', () => setPrinting(false), { signal })
    return () => {
      pages -= own
      listening.abort()
    }
  }, [ofScreen])
  return isPrinting
}

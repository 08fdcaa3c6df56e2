import { useCallback, useSyncExternalStore } from 'react'

/** Widths are asked for in `rem`, as in style sheets, since people choose how large their text is. */
type MediaQuery = '(prefers-reduced-motion: reduce)' | `(width ${'<' | '<=' | '>' | '>='} ${number}rem)`

/** Whether a media query holds, followed as the window changes. */
export function useMediaQuery(query: MediaQuery): boolean {
  const subscribe = useCallback(
    (listener: () => void) => {
      const list = window.matchMedia(query)
      list.addEventListener('change', listener)
      return () => list.removeEventListener('change', listener)
    },
    [query],
  )
  return useSyncExternalStore(subscribe, () => window.matchMedia(query).matches)
}

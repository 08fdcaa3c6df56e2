import { useCallback, useSyncExternalStore } from 'react'

/** Widths are asked for in `rem`, as in style sheets, since people choose how large their text is. */
type MediaQuery = '(prefers-reduced-motion: reduce)' | `(width ${'<' | '<=' | '>' | '>='} ${number}rem)`

const answers = new Map<MediaQuery, boolean>()

/** Chrome answers for the paper while it prints: a screen stays as its window shows it, and so does what is open there. */
function answer(query: MediaQuery): boolean {
  const known = answers.get(query)
  if (known !== undefined && window.matchMedia('print').matches) return known
  const { matches } = window.matchMedia(query)
  answers.set(query, matches)
  return matches
}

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
  return useSyncExternalStore(subscribe, () => answer(query))
}

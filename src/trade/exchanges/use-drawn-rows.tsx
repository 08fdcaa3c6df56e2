import { type CSSProperties, type ReactNode, useState } from 'react'

/** As many as fill a window, and some more. */
const step = 40

/** How much of a long list is drawn: as far as somebody scrolled. The rest leaves its room, to stand under the list. */
export function useDrawnRows(count: number, atLeast = 0): { drawn: number; room: ReactNode } {
  const [reached, setReached] = useState(step)
  const drawn = Math.min(count, Math.max(reached, atLeast))
  const watch = (element: HTMLElement | null) => {
    if (!element) return undefined
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setReached(drawn + step),
      { rootMargin: '1000px 0px' },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }
  const rest = count - drawn
  return {
    drawn,
    // Begun anew for each step: it may still be in sight.
    room: rest > 0 && (
      <div key={drawn} ref={watch} className="quote-room" style={{ '--rows': rest } as CSSProperties} />
    ),
  }
}

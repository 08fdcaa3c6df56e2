import { type RefObject, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'

type Place = RefObject<Element | null>

/** Where those stand that are printed in place of the screen. */
const places = new Set<Place>()

/** Whoever has opened a dialog over it prints that, and of two screens beside each other the one in use. */
const isUncovered = ({ current }: Place) =>
  !current?.closest('[data-unprinted]') &&
  Array.from(document.querySelectorAll('.modal-pop')).every((dialog) => dialog.contains(current))

/**
 * Whether the page is being printed: it is printed as it stands when `beforeprint` ends. What is printed in place of the
 * screen gives its own place there; all else is only printed where nothing is.
 */
export function useIsPrinting(place?: Place): boolean {
  const [isPrinting, setPrinting] = useState(false)
  useEffect(() => {
    if (place) places.add(place)
    const listening = new AbortController()
    const { signal } = listening
    const begin = () => setPrinting(place ? isUncovered(place) : !Array.from(places).some(isUncovered))
    window.addEventListener('beforeprint', () => flushSync(begin), { signal })
    window.addEventListener('afterprint', () => setPrinting(false), { signal })
    return () => {
      if (place) places.delete(place)
      listening.abort()
    }
  }, [place])
  return isPrinting
}

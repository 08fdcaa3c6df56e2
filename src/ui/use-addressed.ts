import { useLocation } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { focusFirst } from './focus-around.ts'

const askedAgain = 'coinreckon-place-asked-again'

/** For a link that leads where the address ends already: no navigation would tell the page that it was followed. */
export function askAgain(id: string): void {
  window.dispatchEvent(new Event(askedAgain))
  goOnFrom(id)
}

/**
 * False, or how often a link led there, while the page's address ends in the id of an element. It comes into view as
 * soon as it is there.
 */
export function useAddressed(id: string | undefined): false | number {
  const isAddressed = useLocation({ select: ({ hash }) => id !== undefined && hash === id })
  const [times, setTimes] = useState(1)
  useEffect(() => {
    if (!isAddressed) return undefined
    const count = () => setTimes((before) => before + 1)
    window.addEventListener(askedAgain, count)
    return () => window.removeEventListener(askedAgain, count)
  }, [isAddressed])
  useEffect(() => {
    if (!isAddressed || id === undefined) return undefined
    const show = () => document.getElementById(id)?.scrollIntoView({ block: 'start' })
    const frame = requestAnimationFrame(() => goOnFrom(id))
    const stopWatching = watchFonts(show)
    return () => {
      cancelAnimationFrame(frame)
      stopWatching()
    }
  }, [isAddressed, id, times])
  return isAddressed && times
}

/** Brings a place into view. Whoever followed a link there by keyboard goes on there too, as with a browser's own. */
export function goOnFrom(at: string | HTMLElement | null): void {
  const place = typeof at === 'string' ? document.getElementById(at) : at
  comeAlong(place)
  place?.scrollIntoView({ block: 'start' })
}

/** The same for what is in view already, such as the record beside its list that the address names. */
export function comeAlong(place: HTMLElement | null): void {
  const { activeElement } = document
  // The frame gives the focus to each new screen. Anything else that has it was given it by the screen itself.
  if (activeElement === document.body || activeElement?.matches('a, main')) focusFirst([place])
}

/** Fonts that arrive late change the length of what stands above a place. Whoever does something by then stays there. */
function watchFonts(onArrival: () => void): () => void {
  const watch = new AbortController()
  const { signal } = watch
  const stop = () => watch.abort()
  document.fonts?.addEventListener('loadingdone', onArrival, { signal })
  for (const deed of ['wheel', 'pointerdown', 'keydown']) window.addEventListener(deed, stop, { signal, passive: true })
  return stop
}

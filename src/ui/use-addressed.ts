import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'

/** Whether the page's address ends in the id of an element, which then comes into view as soon as it is there. */
export function useAddressed(id: string | undefined): boolean {
  const isAddressed = useLocation({ select: ({ hash }) => id !== undefined && hash === id })
  useEffect(() => {
    if (!isAddressed || id === undefined) return undefined
    const show = () => document.getElementById(id)?.scrollIntoView({ block: 'start' })
    const frame = requestAnimationFrame(show)
    const stopWatching = watchFonts(show)
    return () => {
      cancelAnimationFrame(frame)
      stopWatching()
    }
  }, [isAddressed, id])
  return isAddressed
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

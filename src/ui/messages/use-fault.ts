import { useCallback, useEffect, useRef, useState } from 'react'
import { hasGoneOnSince } from '#platform/one-press.ts'
import { toast } from '#platform/toasts.ts'

/** Nobody has read what stood there for less, unless they went on themselves. */
const readingTime = 4000

/**
 * What went wrong, for a line in place. Somebody else was faster, and what an action was done with may leave the screen
 * by that: a refusal that finds its line gone, or goes with it unread, is told at the window's edge.
 */
export function useFault(): [fault: string, setFault: (fault: string) => void] {
  const [fault, show] = useState('')
  const isGone = useRef(false)
  const shown = useRef({ text: '', at: 0, path: '' })
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
      const { text, at, path } = shown.current
      const wentOn = hasGoneOnSince(at) || window.location.pathname !== path
      if (text && performance.now() < at + readingTime && !wentOn) toast.error(text)
    }
  }, [])
  const setFault = useCallback((next: string) => {
    shown.current = { text: isGone.current ? '' : next, at: performance.now(), path: window.location.pathname }
    if (!isGone.current) show(next)
    else if (next) toast.error(next)
  }, [])
  return [fault, setFault]
}

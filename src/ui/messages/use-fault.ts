import { useCallback, useEffect, useRef, useState } from 'react'
import { toast } from '#platform/toasts.ts'

/**
 * What went wrong, for a line in place. A device shows an action as done before the room has answered, and what it was
 * done with may leave the screen by that: a refusal that finds its line gone is told at the window's edge.
 */
export function useFault(): [fault: string, setFault: (fault: string) => void] {
  const [fault, show] = useState('')
  const isGone = useRef(false)
  useEffect(() => {
    isGone.current = false
    return () => void (isGone.current = true)
  }, [])
  const setFault = useCallback((next: string) => {
    if (!isGone.current) show(next)
    else if (next) toast.error(next)
  }, [])
  return [fault, setFault]
}

import { useEffect, useEffectEvent, useRef } from 'react'

/**
 * Takes note that somebody sees a value, once for each. What comes to a hidden page waits until the user is back; what that
 * page had before is no news then, and another window may have newer.
 */
export function useOnceInSight<T>(value: T, note: (value: T) => void): void {
  const noted = useRef<T>(undefined)
  const look = useEffectEvent(() => {
    if (document.hidden || noted.current === value) return
    noted.current = value
    note(value)
  })
  useEffect(() => {
    const tell = () => look()
    tell()
    document.addEventListener('visibilitychange', tell)
    return () => document.removeEventListener('visibilitychange', tell)
  }, [value])
}

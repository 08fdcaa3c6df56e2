import { useEffect, useState } from 'react'
import { isTapping } from './one-press.ts'

/** Follows what moves the screen, but not under a finger that taps on: of three lost hit points, two would hit a notice. */
export function useBetweenTaps<Value>(value: Value): Value {
  const [shown, setShown] = useState(value)
  const isHeld = value !== shown && isTapping()
  useEffect(() => {
    if (!isHeld) return undefined
    const timer = setInterval(() => !isTapping() && setShown(value), 100)
    return () => clearInterval(timer)
  }, [isHeld, value])
  if (isHeld) return shown
  if (value !== shown) setShown(value)
  return value
}

import { useEffect, useState } from 'react'

/** Whether something has been under way for longer than this, in milliseconds. */
export function useTakesLong(isUnderWay: boolean, patience: number): boolean {
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    if (!isUnderWay) return undefined
    const timer = setTimeout(setLate, patience, true)
    return () => {
      clearTimeout(timer)
      setLate(false)
    }
  }, [isUnderWay, patience])
  return isLate
}

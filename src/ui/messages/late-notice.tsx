import type { ReactNode } from 'react'
import { useTakesLong } from '#platform/use-takes-long.ts'

const patience = 1000

/** What to know while an answer is on its way. Most come before anybody could read this, or hear it to its end. */
export function LateNotice({ isWaiting, children }: { isWaiting: boolean; children: ReactNode }) {
  const isLate = useTakesLong(isWaiting, patience)
  return (
    <p role="status" className="small hint empty:hidden">
      {isLate && children}
    </p>
  )
}

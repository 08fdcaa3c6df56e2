import { type ReactNode, useState } from 'react'
import { useChanged } from '#platform/use-changed.ts'

interface ChangingProps {
  /** What is watched. */
  value: string | number | undefined
  children: ReactNode
}

/** Lights up for a moment when its value changes, for who looks away in between. */
export function Changing({ value, children }: ChangingProps) {
  const [changes, setChanges] = useState(0)
  if (useChanged(value)) setChanges(changes + 1)
  return (
    // Another element each time: its animation begins anew.
    <span key={changes} className={changes > 0 ? 'monitor-changed' : undefined}>
      {children}
    </span>
  )
}

import type { ReactNode } from 'react'

interface FactRowProps {
  label: ReactNode
  /** Of what is said, not of its label. */
  className?: string
  children: ReactNode
}

/** One line of a `dl`: what something is called, and what there is to say of it. */
export function FactRow({ label, className, children }: FactRowProps) {
  return (
    <div>
      <dt>{label}</dt>
      <dd className={className}>{children}</dd>
    </div>
  )
}

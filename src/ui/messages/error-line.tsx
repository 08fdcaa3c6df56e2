import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

interface ErrorLineProps {
  children: ReactNode
  id?: string
  /** A status waits until the screen reader has finished; for what changes with every letter typed. */
  role?: 'alert' | 'status'
}

/** What went wrong, where it went wrong; it stays until the next try. */
export function ErrorLine({ children, id, role = 'alert' }: ErrorLineProps) {
  if (!children) return null
  return (
    <p role={role} id={id} className="error">
      <CircleAlert className="ico" aria-hidden />
      <span>{children}</span>
    </p>
  )
}

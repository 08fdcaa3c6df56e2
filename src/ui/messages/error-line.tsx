import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

/** What went wrong, where it went wrong; it stays until the next try. */
export function ErrorLine({ children, id }: { children: ReactNode; id?: string }) {
  if (!children) return null
  return (
    <p role="alert" id={id} className="error">
      <CircleAlert className="ico" aria-hidden />
      <span>{children}</span>
    </p>
  )
}

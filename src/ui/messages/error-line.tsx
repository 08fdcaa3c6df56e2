import { Link } from '@tanstack/react-router'
import { CircleAlert } from 'lucide-react'
import { type ReactNode, useContext } from 'react'
import { WayOutContext } from './way-out.ts'

interface ErrorLineProps {
  children: ReactNode
  id?: string
  /** A status waits until the screen reader has finished; for what changes with every letter typed. */
  role?: 'alert' | 'status'
}

/** What went wrong, where it went wrong; it stays until the next try. */
export function ErrorLine({ children, id, role = 'alert' }: ErrorLineProps) {
  const findWayOut = useContext(WayOutContext)
  if (!children) return null
  const wayOut = typeof children === 'string' ? findWayOut(children) : undefined
  return (
    <p role={role} id={id} className="error">
      <CircleAlert className="ico" aria-hidden />
      <span>
        {children}
        {wayOut && (
          <>
            {' '}
            <Link to={wayOut.href} hash={wayOut.hash} className="link">
              {wayOut.label}
            </Link>
          </>
        )}
      </span>
    </p>
  )
}

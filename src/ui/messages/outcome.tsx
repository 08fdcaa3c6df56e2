import { type ReactNode, useEffect, useRef } from 'react'
import { ErrorLine } from './error-line.tsx'

interface OutcomeProps {
  /** The work is under way; what came of it is told in the same moment as it ends. */
  isBusy: boolean
  error: string
  /** What went well. */
  children?: ReactNode
}

/** What an action came to. It may stand a screen away from the button, or behind a bar, so it comes into sight by itself. */
export function Outcome({ isBusy, error, children }: OutcomeProps) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isBusy && place.current?.textContent) place.current.scrollIntoView({ block: 'nearest' })
  }, [isBusy])
  return (
    <div ref={place} className="outcome">
      <ErrorLine>{error}</ErrorLine>
      <p role="status" className="empty:hidden">
        {children}
      </p>
    </div>
  )
}

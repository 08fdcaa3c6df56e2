import { AppLink } from '../links/app-link.tsx'

/** Tells how much waits, and leads there. */
export function ReviewInboxLink({ waiting, onClick }: { waiting: number; onClick?: (() => void) | undefined }) {
  return (
    <AppLink href="/features/review" className="link" onClick={onClick}>
      {waiting} in Review Inbox <span className="arrow">→</span>
    </AppLink>
  )
}

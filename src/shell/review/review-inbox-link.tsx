import { ArrowLink } from '../links/arrow-link.tsx'

/** Tells how much waits, and leads there. */
export function ReviewInboxLink({ waiting, onClick }: { waiting: number; onClick?: (() => void) | undefined }) {
  return (
    <ArrowLink href="/features/review" onClick={onClick}>
      {waiting} in Review Inbox
    </ArrowLink>
  )
}

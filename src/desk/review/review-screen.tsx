import { useLocation } from '@tanstack/react-router'
import { Suspense } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ReviewInbox } from './review-inbox.tsx'

const PropertyProposalQueue = lazyPart(
  async () => (await import('#estates/review/property-proposal-queue.tsx')).PropertyProposalQueue,
)

const CampaignImportReview = lazyPart(
  async () => (await import('./imports/character-import-review.tsx')).CampaignImportReview,
)

/** The inbox, with the way to what players may do. */
export function ReviewScreen() {
  const { code: openCode } = useRoomLink()
  const code = useLocation({ select: ({ search }) => (search as { code?: string }).code })
  return (
    <>
      {code && code !== openCode ? (
        <Suspense fallback={<p role="status">Loading…</p>}>
          <PropertyProposalQueue />
          <CampaignImportReview code={code} />
        </Suspense>
      ) : (
        <ReviewInbox />
      )}
      <p className="flex flex-wrap gap-x-6">
        <AppLink href="/party" className="link">
          Character permissions & editing <span className="arrow">→</span>
        </AppLink>
        <AppLink href="/share" className="link">
          Manual report imports & recovery <span className="arrow">→</span>
        </AppLink>
      </p>
    </>
  )
}

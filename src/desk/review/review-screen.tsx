/*
 * Shows the review inbox, unless the address carries the code of a room other than the one that is
 * open. Then the property proposals and the campaign imports take its place, the latter for that
 * code. The links at the foot appear in both cases.
 */
import { useLocation } from '@tanstack/react-router'
import { Suspense } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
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
  // The cast only tells the compiler about the parameter; without one in the address the code is
  // undefined and the inbox shows.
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
        <ArrowLink href="/party">Character permissions & editing</ArrowLink>
        <ArrowLink href="/share">Manual report imports & recovery</ArrowLink>
      </p>
    </>
  )
}

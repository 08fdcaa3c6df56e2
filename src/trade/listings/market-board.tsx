import { lazy, Suspense } from 'react'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'

const MarketListingList = lazy(async () => ({
  default: (await import('./market-listing-list.tsx')).MarketListingList,
}))

/** What is for sale on the market beside the shops, and the way to the bank. */
export function MarketBoard() {
  return (
    <>
      <FoldSection title="Holdings and property" hint="Items and places for sale, apart from the shops.">
        <Suspense fallback={<p role="status">Loading…</p>}>
          <MarketListingList />
        </Suspense>
      </FoldSection>
      <p className="flex flex-wrap items-center justify-between gap-x-4 py-3">
        Loans, repayments and financial requests <FeatureLink feature="bank" />
      </p>
    </>
  )
}

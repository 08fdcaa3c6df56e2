/*
 * Offers the price-change history in a fold, with its list as a lazy part that has an import of
 * its own.
 */
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'

const PriceChanges = lazyPart(async () => (await import('./price-changes.tsx')).PriceChanges, 'Loading…')

/** Every change of prices that was recorded. */
export function PriceChangeHistory() {
  return (
    <FoldSection title="Price-change history" hint="Recorded changes only; earlier prices are not reconstructed.">
      <PriceChanges />
    </FoldSection>
  )
}

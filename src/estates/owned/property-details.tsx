import { useDeferredValue } from 'react'
import { usePropertyRecords } from '#ledger/archives/use-property-records.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { setupAwaitedBy } from '#model/rules/estates/properties-awaiting-setup.ts'
import { propertiesOf } from '#model/rules/estates/storage-access.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { CampaignHistoryNote } from '#shell/history/campaign-history-note.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { EstateWorkshop } from '../workshop/estate-workshop.tsx'
import { OwnedProperty } from './owned-property.tsx'
import './owned.css'

interface PropertyDetailsProps {
  /** Shows only this property, as beside a map. */
  propertyId?: string
}

/** What is owned, and what its viewer may do with it. */
export function PropertyDetails({ propertyId }: PropertyDetailsProps) {
  const isDm = useSeat().role === 'dm'
  // It stands below the register, which shows first.
  const isReady = useDeferredValue(true, false)
  useAddressed('campaign-operations')
  useAddressed('owned-properties')
  return (
    <section id="campaign-operations" className="owned" aria-labelledby="owned-properties">
      <header className="owned-head">
        <h2 id="owned-properties" tabIndex={-1} className="heading scroll-mt-24">
          Owned properties
        </h2>
        <p className="small hint">
          Edit descriptive details. Ownership, value, revenue and upkeep remain under DM control.
        </p>
      </header>
      {isReady && propertyId === undefined && <EstateWorkshop />}
      {isReady && <OwnedProperties propertyId={propertyId} />}
      <CampaignHistoryNote what="Property records" />
      <p className="owned-links">
        {isDm && (
          <AppLink href="/features/financial" className="link">
            Open the complete recurring rule editor
          </AppLink>
        )}
        <FeatureLink feature={isDm ? 'reports' : 'finances'}>View financial results</FeatureLink>
      </p>
    </section>
  )
}

function OwnedProperties({ propertyId }: { propertyId: string | undefined }) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const shown = useLedgerValue((table) => {
    const { journal, purses } = table
    const properties = propertiesOf(table, seat).filter(({ id }) => propertyId === undefined || id === propertyId)
    return {
      properties,
      purses,
      market: readMarket(journal.market),
      finance: parseFinance(journal.finance),
      awaited: isDm ? properties.filter((holding) => setupAwaitedBy(table, holding)).map(({ name }) => name) : [],
    }
  })
  const { records, unreadable } = usePropertyRecords()
  if (!shown) return null
  const { properties, purses, market, finance, awaited } = shown
  return (
    <>
      {awaited.length > 0 && (
        <p role="status" className="banner estate-setup-summary">
          {awaited.length === 1
            ? '1 bought property needs operations set up: '
            : `${awaited.length} bought properties need operations set up: `}
          {awaited.join(', ')}. Open “Set up operations” under each property.
        </p>
      )}
      {properties.map((holding) => (
        <OwnedProperty
          key={holding.id}
          holding={holding}
          ownerName={findById(purses, holding.purseId)?.name ?? 'Missing account'}
          market={market}
          finance={finance}
          records={records.get(holding.id)?.filter(({ purseId }) => purseId === holding.purseId) ?? []}
          isOnMap={propertyId !== undefined}
        />
      ))}
      {properties.length === 0 && (
        <p className="owned-none">
          No owned properties yet.{' '}
          <AppLink href={isDm ? '/party?section=funds' : '/market'} className="link">
            {isDm ? 'Add a property in Funds & inventory' : 'View available Market property listings'}
          </AppLink>
        </p>
      )}
      {unreadable > 0 && (
        <p className="small hint">
          {unreadable === 1 ? '1 archived report is' : `${unreadable} archived reports are`} unavailable; no history is
          fabricated from active records.
        </p>
      )}
    </>
  )
}

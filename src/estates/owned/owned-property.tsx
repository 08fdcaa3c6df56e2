import { clsx } from 'clsx'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import type { FinanceState } from '#model/records/finance/finance-state.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import type { PropertyRecord } from '#model/rules/estates/property-records.ts'
import { DeedThumbnail } from '#party/deed-thumbnail.tsx'
import { propertyAnchorId } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { MapRecordStrip } from '#shell/maps/map-record-strip.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { PropertyOperations } from '../operations/property-operations.tsx'
import { PropertyFacts } from '../particulars/property-facts.tsx'
import { PropertyImage } from '../register/property-image.tsx'
import { ShipInSection } from '../ships/ship-in-section.tsx'
import { LinkedPropertyRecords } from './linked-property-records.tsx'
import { OwnerPlanSummary } from './owner-plan-summary.tsx'
import { PropertyDetailsEditor } from './property-details-editor.tsx'
import { PropertyParticularsEditor } from './property-particulars-editor.tsx'
import { planOf, PropertyPlanEditor } from './property-plan-editor.tsx'

interface OwnedPropertyProps {
  holding: Holding
  ownerName: string
  market: MarketState
  finance: FinanceState
  records: readonly PropertyRecord[]
  /** A map shows where it is already. */
  isOnMap: boolean
}

/** A house with its deed, what it is like, and what it costs and brings. */
export function OwnedProperty(props: OwnedPropertyProps) {
  const { holding, ownerName, market, finance, records, isOnMap } = props
  const { id, purseId, name, deed, quantity, locationId, property, image } = holding
  const { role, purseIds } = useSeat()
  const isDm = role === 'dm'
  const anchorId = propertyAnchorId(id)
  useAddressed(anchorId)
  const vessel = useLedgerValue(({ journal }) => readFleet(journal.fleet).vessels.find((one) => one.propertyId === id))
  const isRented = useLedgerValue(({ journal }) =>
    readPropertyOperations(journal.propertyOperations).rentals.some(
      ({ propertyId, incomeCopper }) => propertyId === id && incomeCopper > 0,
    ),
  )
  // What the DM added by hand has one picture, and no particulars yet.
  const pictured: Pick<Holding, 'name' | 'property'> =
    property?.images?.length || !image ? holding : { name, property: { type: 'other', images: [image] } }
  return (
    <article id={anchorId} className={clsx('journal-entry owned-property', vessel && 'owned-ship')} aria-label={name}>
      {vessel && <ShipInSection holding={holding} vessel={vessel} />}
      {(!vessel || Boolean(pictured.property?.images?.length)) && (
        <div className="owned-art">
          <PropertyImage listing={pictured} />
        </div>
      )}
      <div className="owned-about">
        <h3 className="heading">{name}</h3>
        <p className="font-semibold">{locationLabel(market, locationId)}</p>
        <PropertyFacts profile={property} />
        {!isOnMap && <MapRecordStrip reference={{ kind: 'property', id }} />}
      </div>
      <div className="owned-papers">
        {(isDm || purseIds.includes(purseId)) && <PropertyDetailsEditor holding={holding} />}
        <p className="small hint">
          Owner: {ownerName} · <span className="inline-block max-w-56 truncate align-bottom">Property record {id}</span>
        </p>
        {deed && (
          <div className="owned-deed">
            <DeedThumbnail deed={deed} quantity={quantity} size={72} />
            <p className="small">
              Deed held by {deed.ownerName}.
              <AppLink href="/party?section=funds&action=give" className="link">
                Transfer to another character
              </AppLink>
              <AppLink href="/market" className="link">
                Sell through an eligible shop
              </AppLink>
            </p>
          </div>
        )}
      </div>
      <div className="owned-folds">
        {isDm ? (
          <>
            <DmPlan holding={holding} ownerName={ownerName} finance={finance} />
            <FoldSection title="Edit location, images & features" hint={`${property?.images?.length ?? 0} of 3 images`}>
              <PropertyParticularsEditor holding={holding} market={market} />
            </FoldSection>
          </>
        ) : (
          <OwnerPlanSummary holding={holding} finance={finance} isRented={isRented === true} />
        )}
        <LinkedPropertyRecords records={records} />
      </div>
      <PropertyOperations holding={holding} />
    </article>
  )
}

function DmPlan({ holding, ownerName, finance }: Pick<OwnedPropertyProps, 'holding' | 'ownerName' | 'finance'>) {
  const rules = finance.rules.filter(({ holdingId }) => holdingId === holding.id)
  if (rules.some(({ estateOperation }) => estateOperation))
    return (
      <p className="owned-plan">
        Reviewed tenancy and staff schedules are managed in this property’s operating sections below.{' '}
        <AppLink href="/features/financial" className="link">
          View all financial schedules
        </AppLink>
      </p>
    )
  const isManaged = rules.some(({ propertyManaged }) => propertyManaged)
  return (
    <FoldSection title={`${holding.name} · ${isManaged ? 'Managed' : 'Unmanaged'}`} hint={planHint(rules)}>
      <PropertyPlanEditor
        holding={holding}
        ownerName={ownerName}
        rules={rules}
        isDowntimePending={finance.downtime.some(({ status }) => status === 'pending')}
      />
    </FoldSection>
  )
}

function planHint(rules: readonly FinanceRule[]): string {
  const { income, upkeep, periodDays, active } = planOf(rules)
  if (rules.length === 0) return 'No revenue and no upkeep'
  return `${formatCopper(Number(income) - Number(upkeep))} every ${countOf(Number(periodDays), 'day')}${active ? '' : ' · Paused'}`
}

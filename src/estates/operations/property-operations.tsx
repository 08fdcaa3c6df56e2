import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { type PropertyOperationsState, readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { rentPause } from '#model/rules/estates/operating-readiness.ts'
import { setupAwaitedBy } from '#model/rules/estates/properties-awaiting-setup.ts'
import {
  isSeatAtProperty,
  siteCapabilities,
  siteTemplates,
  storageLoad,
} from '#model/rules/estates/property-storage.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { PropertyHandoverForm } from '../letters/property-handover-form.tsx'
import { roadHint } from '../on-the-road.tsx'
import { PropertyLetters } from '../letters/property-letters.tsx'
import { ShipManagement } from '../ships/ship-management.tsx'
import { PropertyStaff } from '../staff/property-staff.tsx'
import { PropertyStorage } from '../storage/property-storage.tsx'
import { MaterialsAndDeliveries } from '../supplies/materials-and-deliveries.tsx'
import { RentalAgreementForm } from '../supplies/rental-agreement-form.tsx'
import { PropertyWorkPlanner } from '../work/property-work-planner.tsx'
import { PropertyArrears } from './property-arrears.tsx'
import { PropertySettingsForm } from './property-settings-form.tsx'
import { PropertySetupPrompt } from './property-setup-prompt.tsx'
import { SmallFold } from './small-fold.tsx'
import { WorkFold } from './work-fold.tsx'
import './operations.css'

/** Everything that runs at a property, and the DM's word on how. */
export function PropertyOperations({ holding }: { holding: Holding }) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const shown = useLedgerValue((table) => ({
    state: readPropertyOperations(table.journal.propertyOperations),
    isHere: isSeatAtProperty(table, holding, seat),
    need: isDm ? setupAwaitedBy(table, holding) : undefined,
  }))
  if (!shown) return null
  const { state, isHere, need } = shown
  const site = state.sites.find(({ propertyId }) => propertyId === holding.id)
  return (
    <section className="operations" aria-label={`${holding.name} operations`}>
      <ShipManagement holding={holding} />
      <header className="operations-head">
        <h4 className="subheading">Property operations</h4>
        <p>
          <strong>{site?.enabled ? 'Operations enabled' : 'Awaiting DM setup'}</strong> ·{' '}
          {isHere ? 'Party is at this location' : 'Remote reports · travel here to move goods'}
        </p>
        {need && <PropertySetupPrompt key={need.template?.key} need={need} state={state} />}
        {isDm && (
          <SmallFold title="Property settings & permissions">
            <PropertySettingsForm key={holding.id} holding={holding} state={state} />
          </SmallFold>
        )}
        {site && (
          <p className="operations-templates">
            {siteTemplates(state, site)
              .map(({ name }) => name)
              .join(' · ')}
          </p>
        )}
      </header>
      {site && <Folds holding={holding} site={site} state={state} />}
      {isDm && (
        <p className="operations-links">
          <AppLink href="/features/downtime" className="link">
            Review and advance campaign downtime
          </AppLink>
          <span aria-hidden> · </span>
          <AppLink href="/features/review" className="link">
            Review Inbox
          </AppLink>
        </p>
      )}
    </section>
  )
}

interface FoldsProps {
  holding: Holding
  site: PropertySite
  state: PropertyOperationsState
}

const openWork = new Set(['active', 'blocked', 'draft'])

function Folds(props: FoldsProps) {
  const { holding, site, state } = props
  const isDm = useSeat().role === 'dm'
  const weight = useLedgerValue((table) => storageLoad(table, holding.id).weight) ?? 0
  const capabilities = siteCapabilities(state, site)
  const day = useLedgerValue(({ journal }) => parseFinance(journal.finance).day) ?? 0
  const rules = useLedgerValue(({ journal }) => parseFinance(journal.finance).rules) ?? []
  const isHere = ({ propertyId }: { propertyId: string }) => propertyId === holding.id
  const work = state.jobs.filter((job) => isHere(job) && openWork.has(job.status))
  const rental = state.rentals.find(isHere)
  const rentHint =
    rental && rental.incomeCopper > 0
      ? `${formatCopper(rental.incomeCopper)} every ${countOf(rental.periodDays, 'day')}${rentPause(rental, state, rules, site, holding) ? ' · Paused' : ''}`
      : undefined
  return (
    <>
      {(capabilities.has('storage') || capabilities.has('construction-site')) && (
        <WorkFold icon="Storage" title="Storage & material staging" hint={`${weight} weight stored`}>
          <PropertyStorage {...props} />
        </WorkFold>
      )}
      <WorkFold icon="Work" title="Construction, upgrades & downtime work" hint={`${work.length} ongoing or proposed`}>
        <PropertyWorkPlanner {...props} />
      </WorkFold>
      <WorkFold icon="users" title="Staff & managers">
        <PropertyStaff {...props} />
      </WorkFold>
      {capabilities.has('rental') && (
        <WorkFold icon="Deed" title="Rent & operating finances" hint={rentHint}>
          <RentalAgreementForm key={holding.id} {...props} />
        </WorkFold>
      )}
      <WorkFold icon="Deliveries" title="Materials & deliveries" hint={roadHint(state.shipments.filter(isHere), day)}>
        <MaterialsAndDeliveries holding={holding} state={state} />
      </WorkFold>
      <WorkFold icon="Orders" title="Letters & manager orders" hint={roadHint(state.letters.filter(isHere), day)}>
        <PropertyLetters holding={holding} state={state} />
      </WorkFold>
      {isDm && (
        <WorkFold icon="Handover" title="DM handover">
          <PropertyHandoverForm holding={holding} />
        </WorkFold>
      )}
      <PropertyArrears propertyId={holding.id} />
    </>
  )
}

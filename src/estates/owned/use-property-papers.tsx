/*
 * Builds two parts of a property's page, its money and its deed, as entries with a label, a short
 * state and content. The hook derives the labels from the ledger, while the components in the
 * content read what else they need themselves. For money the DM gets an editor or, where
 * operations have schedules there, a list of lines; others get the owner's summary. The deed part
 * joins particulars, transfer links, handover, ship setup, archived records and settings, with the
 * editing reserved for the DM.
 */
import { usePropertyRecords } from '#ledger/archives/use-property-records.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, periodText } from '#model/base/text.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import { type FinanceState, parseFinance } from '#model/records/finance/finance-state.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { isOver, schedulePauseNow } from '#model/rules/estates/operating-readiness.ts'
import { DeedThumbnail } from '#party/deed-thumbnail.tsx'
import { CampaignHistoryNote } from '#shell/history/campaign-history-note.tsx'
import { scheduleAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { PropertyHandoverForm } from '../letters/property-handover-form.tsx'
import { PropertyArrears } from '../operations/property-arrears.tsx'
import type { PropertyPart } from '../operations/property-parts.tsx'
import { PropertySettingsForm } from '../operations/property-settings-form.tsx'
import { ShipSettingsForm } from '../ships/yard/ship-settings-form.tsx'
import { LinkedPropertyRecords } from './linked-property-records.tsx'
import { OwnerPlanSummary, PlanLines } from './owner-plan-summary.tsx'
import { PropertyParticularsEditor } from './property-particulars-editor.tsx'
import { planOf, PropertyPlanEditor } from './property-plan-editor.tsx'

/** What a property has whether or not anything runs there: what it brings and costs, and its deed. */
export function usePropertyPapers(holding: Holding, ownerName: string): PropertyPart[] {
  const isDm = useSeat().role === 'dm'
  const finance = useLedgerValue(({ journal }) => parseFinance(journal.finance))
  // What runs at this moment: paused rules are left out, as they would distort the net shown on
  // the label.
  const goingOn = useLedgerValue((table) =>
    parseFinance(table.journal.finance).rules.filter(
      (rule) => rule.holdingId === holding.id && rule.active && !schedulePauseNow(table, rule),
    ),
  )
  // Wider than `goingOn`: paused schedules stay in, those that are over drop out. That difference
  // lets the label say “paused” where schedules exist but none runs.
  const agreed = useLedgerValue((table) =>
    parseFinance(table.journal.finance).rules.filter((rule) => rule.holdingId === holding.id && !isOver(table, rule)),
  )
  // Nothing runs there until the DM says so in its settings: an import leaves it to them.
  const isHeld = useLedgerValue(({ journal }) =>
    readPropertyOperations(journal.propertyOperations).sites.some(
      ({ propertyId, enabled }) => isDm && propertyId === holding.id && !enabled,
    ),
  )
  // No parts at all until these three readings are there. `isHeld` isn't waited for; without a
  // value it counts as not held.
  if (!finance || !goingOn || !agreed) return []
  // Arrears are summed over paused schedules as well. A debt takes the place of the net on the
  // label, so a property that earns well still reads as owing.
  const owed = agreed.reduce((sum, { arrears }) => sum + arrears, 0)
  // The capital letter matters, as JSX takes a lowercase name for an HTML element. Choosing a
  // component rather than calling one keeps OwnerPlan's ledger hook out of this hook's own order
  // of hooks.
  const Plan = isDm ? DmPlan : OwnerPlan
  return [
    {
      id: 'revenue',
      icon: 'Split coins',
      name: 'Revenue & upkeep',
      short: 'Revenue',
      state: owed > 0 ? `owes ${formatCopper(owed)}` : agreed.length > 0 ? netOf(goingOn) : isDm ? 'none' : 'plan',
      tone: owed > 0 ? 'loss' : undefined,
      content: (
        <div className="work-wide grid gap-4">
          <PropertyArrears propertyId={holding.id} />
          <Plan holding={holding} ownerName={ownerName} finance={finance} agreed={agreed} />
        </div>
      ),
    },
    {
      id: 'deed',
      icon: 'Handover',
      name: isDm ? 'Deed & settings' : 'Deed & records',
      short: isHeld ? 'settings' : 'Deed',
      state: isHeld ? 'not enabled' : isDm ? 'settings' : 'records',
      ...(isHeld ? { tone: 'loss' as const } : { told: '' }),
      content: <DeedPapers holding={holding} isDm={isDm} />,
    },
  ]
}

/** "+25 gp, 5 sp", as long as it all falls due in the same rhythm. */
function netOf(goingOn: readonly FinanceRule[]): string {
  // Schedules of zero copper go first, so that one with another period can't turn the net into a
  // count.
  const active = goingOn.filter(({ copper }) => copper > 0)
  const [first] = active
  // Reached with nothing running, and also if what runs is worth zero copper.
  if (!first) return 'paused'
  // Amounts of different periods can't be added up: one every 7 days beside one every 30 gives “2
  // schedules”.
  if (active.some(({ periodDays }) => periodDays !== first.periodDays)) return countOf(active.length, 'schedule')
  // Revenue of 900 and upkeep of 90 in the same period make 810, shown as “+8 gp, 1 sp”.
  const net = active.reduce((sum, { kind, copper }) => sum + (kind === 'income' ? copper : -copper), 0)
  // The sign is written here, so formatCopper gets the amount without one. A net of zero gets a
  // plus.
  return `${net < 0 ? '−' : '+'}${formatCopper(Math.abs(net))}`
}

interface PlanProps {
  holding: Holding
  ownerName: string
  finance: FinanceState
  /** Its schedules but for those that are over. */
  agreed: readonly FinanceRule[]
}

function DmPlan({ holding, ownerName, finance, agreed }: PlanProps) {
  // Unlike `agreed`, this includes schedules that are over, so even a finished operation schedule
  // brings up the list below instead of the editor.
  const rules = finance.rules.filter(({ holdingId }) => holdingId === holding.id)
  // planOf keeps one revenue and one upkeep rule, which can't stand for several wages or rents, so
  // such a property gets lines rather than the editor.
  if (rules.some(({ estateOperation }) => estateOperation))
    return (
      <div className="owned-plan">
        <PlanLines rules={agreed} day={finance.day} addressOf={(id) => `/features/financial#${scheduleAnchorId(id)}`} />
        <p>
          Reviewed tenancy and staff schedules are managed in this property's operating sections. Whatever else it earns
          or costs is a schedule of its own: press “Add a schedule” in Financial Settings.{' '}
          <TextLink href="/features/financial">View all financial schedules</TextLink>
        </p>
      </div>
    )
  const isManaged = rules.some(({ propertyManaged }) => propertyManaged)
  // The heading shows the stored figures. The editor below calls planOf itself for its draft, so
  // unsaved changes don't appear up here.
  const { income, upkeep, periodDays, active } = planOf(rules)
  return (
    <>
      <p>
        <strong>
          {holding.name} · {isManaged ? 'Managed' : 'Unmanaged'}
        </strong>{' '}
        <span className="small hint">
          {rules.length === 0
            ? 'No revenue and no upkeep'
            : `${formatCopper(income - upkeep)} every ${periodText(periodDays)}${active ? '' : ' · Paused'}`}
        </span>
      </p>
      <PropertyPlanEditor
        holding={holding}
        ownerName={ownerName}
        rules={rules}
        isDowntimePending={finance.downtime.some(({ status }) => status === 'pending')}
      />
    </>
  )
}

function OwnerPlan({ holding, finance, agreed }: PlanProps) {
  // An agreement with income counts whether or not it is occupied. The answer chooses which text
  // the summary shows when the owner has no schedules.
  const isRented = useLedgerValue(({ journal }) =>
    readPropertyOperations(journal.propertyOperations).rentals.some(
      ({ propertyId, incomeCopper }) => propertyId === holding.id && incomeCopper > 0,
    ),
  )
  return <OwnerPlanSummary holding={holding} day={finance.day} agreed={agreed} isRented={isRented === true} />
}

/** What a property is, whose it is and who may use it. */
function DeedPapers({ holding, isDm }: { holding: Holding; isDm: boolean }) {
  const { id, deed, quantity, purseId } = holding
  // For players the purse, not the owner's name on the deed, decides whether the transfer links
  // show.
  const isOwn = useSeat().purseIds.includes(purseId)
  // One reading gives the three values, so they come from the same state of the ledger.
  const shown = useLedgerValue(({ journal }) => {
    const state = readPropertyOperations(journal.propertyOperations)
    const isHere = ({ propertyId }: { propertyId: string }) => propertyId === id
    return {
      state,
      isShip: readFleet(journal.fleet).vessels.some(isHere),
      market: readMarket(journal.market),
    }
  })
  // Called before the return below, so that the order of hooks stays the same. The records are
  // later narrowed to the current purse, which keeps those of a former owner out of the list;
  // `unreadable` is shown as it comes, not narrowed to this property.
  const { records, unreadable } = usePropertyRecords()
  if (!shown) return null
  const { state, isShip, market } = shown
  return (
    <>
      <div className="work-records">
        <header>
          {isDm && <h5 className="subheading">Edit location, images &amp; features</h5>}
          <p className="small hint">
            Edit descriptive details. Ownership, value, revenue and upkeep remain under DM control.
          </p>
        </header>
        {isDm && <PropertyParticularsEditor holding={holding} market={market} />}
        {deed && (
          <div className="owned-deed">
            <DeedThumbnail deed={deed} quantity={quantity} size={72} />
            <p className="small">
              Deed held by {deed.ownerName}.
              {(isDm || isOwn) && (
                <>
                  <TextLink href="/party?section=funds&action=give">Transfer to another character</TextLink>
                  <TextLink href="/market">Sell through an eligible shop</TextLink>
                </>
              )}
            </p>
          </div>
        )}
        <div className="owned-folds">
          {isDm && (
            <FoldSection title="DM handover" hint="Give the property to somebody else, with what belongs to it">
              <PropertyHandoverForm holding={holding} />
            </FoldSection>
          )}
          {isDm && !isShip && (
            <FoldSection title="Configure this property as a ship" hint="Gives it a crew, a hold and voyages">
              <ShipSettingsForm holding={holding} />
            </FoldSection>
          )}
          <LinkedPropertyRecords records={records.get(id)?.filter((record) => record.purseId === purseId) ?? []} />
        </div>
        {unreadable > 0 && (
          <p className="small hint">
            {unreadable === 1 ? '1 archived report is' : `${unreadable} archived reports are`} unavailable; no history
            is fabricated from active records.
          </p>
        )}
        <CampaignHistoryNote what="Property records" />
      </div>
      {isDm && <PropertySettingsForm holding={holding} state={state} />}
    </>
  )
}

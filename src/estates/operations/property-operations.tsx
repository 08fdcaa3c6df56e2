/*
 * Puts together the operations section of a property: a line on its state and where the party is,
 * then its parts as tabs. The ledger gives the recorded operations, the site is looked up by the
 * holding's id, and `useRunningParts` makes the parts that need such a site. Setup, ship and paper
 * parts don't depend on one, so a property without a site still has something to show. The short
 * state on a tab and the longer `told` text are worked out here, while the content is left to each
 * part's own component.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, joinNames, periodText } from '#model/base/text.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type PropertyOperationsState, readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { rentPause } from '#model/rules/estates/operating-readiness.ts'
import { setupAwaitedBy } from '#model/rules/estates/properties-awaiting-setup.ts'
import {
  canStore,
  isAtProperty,
  isSeatAtProperty,
  siteCapabilities,
  siteTemplates,
  storageLoad,
} from '#model/rules/estates/property-storage.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { isApart, standpointOf } from '#model/rules/party/party-groups.ts'
import { PropertyLetters } from '../letters/property-letters.tsx'
import { roadHint } from '../on-the-road.tsx'
import { useShipParts } from '../ships/use-ship-parts.tsx'
import { PropertyStaff } from '../staff/property-staff.tsx'
import { PropertyStorage } from '../storage/property-storage.tsx'
import { MaterialsAndDeliveries } from '../supplies/materials-and-deliveries.tsx'
import { RentalAgreementForm } from '../supplies/rental-agreement-form.tsx'
import { PropertyWorkPlanner } from '../work/property-work-planner.tsx'
import { type PropertyPart, PropertyParts } from './property-parts.tsx'
import { PropertySetupPrompt } from './property-setup-prompt.tsx'
import './operations.css'

interface PropertyOperationsProps {
  holding: Holding
  /** What a property has whether or not anything runs there. */
  papers?: readonly PropertyPart[]
}

/** Everything that runs at a property, and the DM's word on how. */
export function PropertyOperations({ holding, papers = [] }: PropertyOperationsProps) {
  const seat = useSeat()
  // Read in one go, so that state, whereabouts and pending setup belong to the same table. Only
  // the DM is told of a setup that is waiting.
  const shown = useLedgerValue((table) => ({
    state: readPropertyOperations(table.journal.propertyOperations),
    where: whereIsIt(table, holding, seat),
    need: seat.role === 'dm' ? setupAwaitedBy(table, holding) : undefined,
  }))
  const ship = useShipParts(holding)
  const state = shown?.state
  const site = state?.sites.find(({ propertyId }) => propertyId === holding.id)
  const running = useRunningParts(holding, site, state)
  // Stands below the hooks, since React needs the same ones called in each render, also before the
  // ledger is read.
  if (!shown || !state) return null
  const { where, need } = shown
  // The prompt is keyed by its template, so a different template starts it afresh instead of
  // keeping what was entered for the last one.
  const setup: PropertyPart[] = need
    ? [
        {
          id: 'setup',
          icon: 'Settings',
          name: 'Set up operations',
          short: 'set up',
          state: 'first of all',
          told: '',
          tone: 'lead',
          content: <PropertySetupPrompt key={need.template?.key} need={need} state={state} />,
        },
      ]
    : []
  // The order counts: the first of these is marked `isFirst`, which is the setup if one is
  // awaited, else the first running part, else the first paper. Ship parts are placed before them
  // but don't get the mark here.
  const own = [...setup, ...running, ...papers]
  return (
    <section className="operations" aria-label={`${holding.name} operations`}>
      <h4 className="read-aloud">Property operations</h4>
      <p className="operations-state small">
        <strong>{site?.enabled ? 'Operations enabled' : 'Awaiting DM setup'}</strong>
        {site && ` · ${where}`}
        {site && (
          <span className="hint">
            <span aria-hidden> · </span>
            <span>
              {siteTemplates(state, site)
                .map(({ name }) => name)
                .join(' · ')}
            </span>
          </span>
        )}
      </p>
      <PropertyParts
        label="Property operations"
        parts={[...ship, ...own.map((part, index) => ({ ...part, isFirst: index === 0 }))]}
      />
    </section>
  )
}

/** Who went aboard a ship alone, or stayed behind, isn't the party. */
function whereIsIt(table: CampaignTable, holding: Holding, seat: Pick<Actor, 'role' | 'purseIds'>): string {
  if (!isSeatAtProperty(table, holding, seat)) return 'Remote reports · travel here to move goods'
  // For the DM these are the characters of the party, for a player just their own, in both cases
  // only those who are at the property.
  const here = table.purses.filter(
    (purse) =>
      purse.kind === 'character' &&
      (seat.role === 'dm' ? isInParty(table, purse) : seat.purseIds.includes(purse.id)) &&
      isAtProperty(table, holding, purse.id),
  )
  // One who isn't apart is enough to speak of the party. If Ana and Bo are both here on their own,
  // they are named; if Bo is with the party, it says that the party is here. An empty list needs
  // its own test, as `some` is false for it and the line below would name nobody.
  if (here.length === 0 || here.some(({ id }) => !isApart(standpointOf(table, id)))) return 'Party is at this location'
  return `${joinNames(here.map(({ name }) => name))} ${here.length === 1 ? 'is' : 'are'} here`
}

/**
 * Jobs with another status are left out of the count on the tab.
 */
const openWork = new Set(['active', 'blocked', 'draft'])

/** What goes on at a property that has a record of how it is run. */
function useRunningParts(
  holding: Holding,
  site: PropertySite | undefined,
  state: PropertyOperationsState | undefined,
): PropertyPart[] {
  // Counts as empty until the ledger is read. Both hooks have to run before the return below, even
  // for a property without a site.
  const load = useLedgerValue((table) => storageLoad(table, holding.id)) ?? { weight: 0, pieces: 0 }
  const finance = useLedgerValue(({ journal }) => parseFinance(journal.finance))
  if (!site || !state || !finance) return []
  const props = { holding, site, state }
  const isHere = ({ propertyId }: { propertyId: string }) => propertyId === holding.id
  const work = state.jobs.filter((job) => isHere(job) && openWork.has(job.status))
  // Blocked jobs are part of `work`, so the tab's first number includes them: three jobs with one
  // blocked read “3, 1 blocked”. If all are blocked, only the blocked count stands there, and with
  // no jobs “none”.
  const blocked = work.filter(({ status }) => status === 'blocked').length
  const posts = state.staff.filter((contract) => isHere(contract) && contract.status === 'active').length
  const orders = state.standingOrders.filter((order) => isHere(order) && order.active).length
  // The first agreement here that brings in money, whether or not it is active. Without one the
  // tab says “nobody”. Whether there is a tab at all is decided apart from this, by the rental
  // capability or an active agreement.
  const rental = state.rentals.find((one) => isHere(one) && one.incomeCopper > 0)
  const isPaused = rental !== undefined && rentPause(rental, state, finance.rules, site, holding) !== undefined
  // A part that doesn't apply is `false` and is dropped at the end. Storage and rent outlast a
  // change of template: goods still lying there can be taken out, and an active tenancy can be
  // ended.
  const parts: (PropertyPart | false)[] = [
    (canStore(state, site) || load.pieces > 0) && {
      id: 'storage',
      icon: 'Storage',
      name: 'Storage & material staging',
      short: 'Storage',
      state:
        site.capacityWeight === null
          ? `${load.pieces.toLocaleString('en')} stored`
          : `${load.weight.toLocaleString('en')} / ${site.capacityWeight.toLocaleString('en')}`,
      told: `${load.weight} weight stored`,
      content: <PropertyStorage {...props} />,
    },
    {
      id: 'work',
      icon: 'Work',
      name: 'Construction, upgrades & downtime work',
      short: 'work',
      state:
        [work.length > blocked && work.length, blocked > 0 && `${blocked} blocked`].filter(Boolean).join(', ') ||
        'none',
      told: `${work.length} ongoing or proposed${blocked > 0 ? `, ${blocked} blocked` : ''}`,
      tone: blocked > 0 ? 'loss' : undefined,
      content: <PropertyWorkPlanner {...props} />,
    },
    {
      id: 'staff',
      icon: 'users',
      name: 'Staff & managers',
      short: 'Staff',
      state: posts > 0 ? countOf(posts, 'post') : 'nobody',
      content: <PropertyStaff {...props} />,
    },
    (siteCapabilities(state, site).has('rental') || state.rentals.some((one) => isHere(one) && one.active)) && {
      id: 'rent',
      icon: 'Deed',
      name: 'Rent & operating finances',
      short: 'Rent',
      state: rental ? (isPaused ? 'paused' : formatCopper(rental.incomeCopper)) : 'nobody',
      told: rental
        ? `${formatCopper(rental.incomeCopper)} every ${periodText(rental.periodDays)}${isPaused ? ' · Paused' : ''}`
        : 'nobody',
      content: <RentalAgreementForm key={holding.id} {...props} />,
    },
    {
      id: 'deliveries',
      icon: 'Deliveries',
      name: 'Materials & deliveries',
      short: 'deliveries',
      ...onTheRoad(state.shipments.filter(isHere), finance.day),
      content: <MaterialsAndDeliveries holding={holding} state={state} />,
    },
    {
      id: 'letters',
      icon: 'Orders',
      name: 'Letters & manager orders',
      short: 'Letters',
      ...onTheRoad(state.letters.filter(isHere), finance.day, orders > 0 ? countOf(orders, 'order') : undefined),
      content: <PropertyLetters holding={holding} state={state} />,
    },
  ]
  return parts.filter((part) => part !== false)
}

/** How much is on its way, or stuck; what there is `otherwise`. */
function onTheRoad(
  records: Parameters<typeof roadHint>[0],
  day: number,
  otherwise = 'none',
): Pick<PropertyPart, 'state' | 'told' | 'tone'> {
  const countBy = (wanted: string) => records.filter(({ status }) => status === wanted).length
  const stuck = countBy('blocked')
  // Blocked records win over those on the road. With two due on days 12 and 15 and one blocked,
  // day 10 gives “1 blocked” on the tab, while the hint also tells of the two and that the first
  // arrives in two days.
  if (stuck > 0) return { state: `${stuck} blocked`, told: roadHint(records, day), tone: 'loss' }
  const coming = countBy('in-transit')
  // `otherwise` is used only when nothing is blocked or in transit. For letters it is the number
  // of active orders; with no orders undefined is passed, so the default “none” applies.
  return coming > 0 ? { state: `${coming} on the road`, told: roadHint(records, day) } : { state: otherwise }
}

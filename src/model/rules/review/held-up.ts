import { unfrozen } from '../../base/frozen.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { remembered } from '../../base/remembered.ts'
import { capitalized } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertyRental } from '../../records/estates/property-rental.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { Holding } from '../../records/items/holding.ts'
import { rentPause } from '../estates/operating-readiness.ts'
import { setupAwaitedBy } from '../estates/properties-awaiting-setup.ts'
import { withRemedy } from '../estates/remedies.ts'
import type { ReviewKind, UnaskedKind } from './review-request.ts'
import { holdingName, placeName, propertyLink, type ReviewRule } from './review-rule.ts'

/**
 * What stands still at a property or a ship until somebody decides, or pays. Nobody asked for it, so it is told from here
 * alone: to the DM in the review queue, and to the property's masters at Home.
 */
interface HeldUp {
  id: string
  propertyId: string
  /** What the DM reads beside the property's name. */
  what: string
  /** What the DM reads there once it goes on. */
  about: string
  /** What its masters read, with that name in it. Empty: it is the DM's alone. */
  told: string
  /** Another one each time that it happens anew. */
  turn: number | string
}

interface Stoppable {
  readonly status?: string
  /** It paused itself, and the DM hasn't looked at it since. */
  readonly held?: true | undefined
}

/** What the DM has ended since keeps its mark, and nothing would clear it any more. */
const heldUpIn = <Entry extends Stoppable>(records: readonly Entry[] = []) =>
  records.filter(({ status = 'paused', held }) => status === 'blocked' || (held && status === 'paused'))

const sources: Record<UnaskedKind, (table: CampaignTable) => readonly HeldUp[]> = {
  /** Goods that nobody could take in. */
  delivery: (table) =>
    heldUpIn(table.journal.propertyOperations?.shipments).map(({ id, propertyId, holdingId, dueDay, message }) => {
      const stored = findById(table.holdings, holdingId)
      const goods = stored ? `${stored.quantity} × ${stored.name}` : 'lost goods'
      return {
        id,
        propertyId,
        what: `Delivery held up: ${goods}`,
        about: `Delivery: ${goods}`,
        told: `A delivery to ${nameOf(table, propertyId)} is held up: ${withRemedy(message)}`,
        turn: dueDay,
      }
    }),
  /** What a manager was to do again and again, and couldn't. */
  order: (table) =>
    heldUpIn(table.journal.propertyOperations?.standingOrders).map(
      ({ id, propertyId, managerId, nextDay, receipt }) => ({
        id,
        propertyId,
        what: `Standing order to ${managerName(table, managerId)} paused`,
        about: `Standing order to ${managerName(table, managerId)}`,
        told: `A standing order at ${nameOf(table, propertyId)} paused: ${withRemedy(receipt)}`,
        turn: nextDay,
      }),
    ),
  /** An order that a manager couldn't carry out; it isn't tried again. */
  letter: (table) =>
    heldUpIn(table.journal.propertyOperations?.letters).map(({ id, propertyId, ownerId, managerId, receipt }) => ({
      id,
      propertyId,
      what: `Letter to ${managerName(table, managerId)} came to nothing`,
      about: `Letter to ${managerName(table, managerId)}`,
      // Whoever got the property since can't call back what was written before, and the sender was told.
      told:
        findById(table.holdings, propertyId)?.purseId === ownerId
          ? `A letter to ${nameOf(table, propertyId)} came to nothing: ${withRemedy(receipt)}`
          : '',
      turn: '',
    })),
  'held-work': (table) =>
    heldUpIn(table.journal.propertyOperations?.jobs).map(({ id, propertyId, name, message }) => ({
      id,
      propertyId,
      what: `Work held up: ${name}`,
      about: `Work: ${name}`,
      told: `Work at ${nameOf(table, propertyId)} is held up (${name}): ${withRemedy(message)}`,
      turn: message,
    })),
  'held-voyage': (table) =>
    heldUpIn(table.journal.fleet?.voyages).map(({ id, propertyId, destinationId, elapsedMinutes, message }) => ({
      id,
      propertyId,
      what: `Voyage to ${placeName(table, destinationId)} held up`,
      about: `Voyage to ${placeName(table, destinationId)}`,
      told: `The voyage of ${nameOf(table, propertyId)} is held up: ${withRemedy(message)}`,
      turn: `${elapsedMinutes} ${message}`,
    })),
  dues: (table) => propertiesInNeed(table),
  /** Its owner reads there that it awaits the DM. */
  setup: (table) =>
    boughtProperties(table.holdings)
      .filter((property) => setupAwaitedBy(table, property))
      .map(({ id }) => {
        const words = { what: 'Bought, and nothing runs there yet', about: 'Setting it up', told: '' }
        return { id, propertyId: id, ...words, turn: '' }
      }),
}

const boughtProperties = remembered((holdings: readonly Holding[]) =>
  unfrozen(holdings).filter(({ deed }) => deed?.listingId),
)
const owedSchedules = remembered((rules: readonly FinanceRule[]) =>
  rules.filter(({ estateOperation, arrears }) => estateOperation && arrears > 0),
)
const indebtedShips = remembered((vessels: readonly Vessel[]) =>
  vessels.filter(({ arrearsCopper }) => arrearsCopper > 0),
)

/** Nobody works for nothing, and no tenant pays where others aren't paid. */
function propertiesInNeed(table: CampaignTable): HeldUp[] {
  const { finance, fleet } = table.journal
  const debts = new Map<string, number>()
  const owe = (propertyId: string, copper: number) => debts.set(propertyId, (debts.get(propertyId) ?? 0) + copper)
  for (const { holdingId, arrears } of owedSchedules(finance?.rules ?? [])) owe(holdingId ?? '', arrears)
  for (const { propertyId, arrearsCopper } of indebtedShips(fleet?.vessels ?? [])) owe(propertyId, arrearsCopper)
  const pauses = new Map(
    (table.journal.propertyOperations?.rentals ?? []).flatMap((rental) => {
      const reason = unpaidRent(table, rental)
      return reason === undefined ? [] : [[rental.propertyId, reason]]
    }),
  )
  return [...new Set([...debts.keys(), ...pauses.keys()])].map((propertyId) => {
    const [debt, pause] = [debts.get(propertyId), pauses.get(propertyId)]
    const need =
      debt === undefined ? `gets no rent: ${pause}` : `owes ${formatCopper(debt)}${pause ? ' and gets no rent' : ''}`
    const what = capitalized(need)
    const told = `${nameOf(table, propertyId)} ${need}`
    return { id: propertyId, propertyId, what, about: 'Dues and rent', told, turn: need }
  })
}

/** Why a tenant who is there pays nothing. */
export function unpaidRent(table: CampaignTable, rental: PropertyRental): string | undefined {
  if (!rental.active || !rental.occupied || rental.incomeCopper === 0) return undefined
  const operations = readPropertyOperations(table.journal.propertyOperations)
  const site = operations.sites.find(({ propertyId }) => propertyId === rental.propertyId)
  const property = findById(table.holdings, rental.propertyId)
  return site && rentPause(rental, operations, table.journal.finance?.rules ?? [], site, property)
}

const nameOf = (table: CampaignTable, propertyId: string) => holdingName(table, propertyId, 'your property')

function managerName({ journal }: CampaignTable, managerId: string): string {
  return findById(journal.propertyOperations?.staff ?? [], managerId)?.name ?? 'its manager'
}

/** What was left open at a property that is gone waits for nobody. */
export function heldUp(table: CampaignTable, kind: UnaskedKind): readonly HeldUp[] {
  return sources[kind](table).filter(({ propertyId }) => (findById(table.holdings, propertyId)?.quantity ?? 0) > 0)
}

export const heldUpKinds = Object.keys(sources) as readonly UnaskedKind[]

export const isUnasked = (kind: ReviewKind): kind is UnaskedKind => Object.hasOwn(sources, kind)

/** None of these is granted or denied. */
export const heldUpReviews = heldUpKinds.map((kind): ReviewRule<UnaskedKind> => {
  const type = kind === 'held-voyage' ? 'ships' : 'property'
  return {
    kind,
    type,
    waiting: (table) =>
      heldUp(table, kind).map(({ id, propertyId, what, about }) => ({
        key: `${kind}:${id}`,
        kind,
        type,
        id,
        who: holdingName(table, propertyId, 'A property'),
        what,
        about,
        count: 1,
        propertyId,
      })),
    outcome: () => 'resolved',
    link: propertyLink,
  }
})

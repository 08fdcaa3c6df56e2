import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { ServiceComponent } from '../../records/places/service-offer.ts'
import { assertItemMovable } from '../items/item-movable.ts'
import { joinLikeLots } from '../items/like-lots.ts'
import { toldHolding } from '../items/told-holding.ts'
import { isServiceHolding } from '../market/merchant-buys.ts'
import { partyFundIds } from '../party/party-funds.ts'
import { isMountAnimal } from '../travel/quote-journey.ts'
import { isPartyMember } from './presence.ts'
import { matchesMaterial } from './service-offers.ts'

/** An item that somebody may hand over or show, and why they can't right now; empty when they can. */
export interface CarriedItem {
  holding: Holding
  blocked: string
}

const elsewhere = 'Retrieve this item from its property first.'
const pooled = 'In the treasure pool.'

function isItem(holding: Holding): boolean {
  return holding.kind === 'item' && !isServiceHolding(holding) && holding.quantity > 0
}

function whereabouts({ custody, reservedFor, pool }: Holding): string {
  if (custody || reservedFor) return elsewhere
  return pool ? pooled : ''
}

/**
 * The items that somebody could have looked at, with the party's, which a character has to carry first. Before all others
 * come those that nobody knows.
 */
export function identifiableItems(table: CampaignTable, payerId: string): CarriedItem[] {
  const funds = partyFundIds(table)
  return table.holdings
    .filter((holding) => isItem(holding) && (holding.purseId === payerId || funds.has(holding.purseId)))
    .map((holding) => ({
      holding,
      blocked: funds.has(holding.purseId) ? 'Party fund. A character has to carry it first.' : whereabouts(holding),
    }))
    .toSorted((a, b) => Number('unidentified' in b.holding) - Number('unidentified' in a.holding))
}

/** Why somebody has nothing to be looked at; empty when they have, or while nobody is chosen. */
export function identifyItemReason(table: CampaignTable, payerId: string | undefined): string {
  const hasNone = payerId && identifiableItems(table, payerId).every(({ blocked }) => blocked)
  return hasNone ? 'Carry the item you want identified.' : ''
}

/** The animals that somebody could have stabled, with those of the others, who book for themselves. */
export function stableAnimals(table: CampaignTable, payerId: string): CarriedItem[] {
  const funds = partyFundIds(table)
  return table.holdings
    .filter((holding) => isItem(holding) && isMountAnimal(toldHolding(holding)))
    .flatMap((holding): CarriedItem | [] => {
      const owner = findById(table.purses, holding.purseId)
      if (!owner || (!funds.has(owner.id) && !isPartyMember(owner))) return []
      const isAnothers = owner.id !== payerId && !funds.has(owner.id)
      const blocked = isAnothers
        ? `${owner.name}'s own. ${owner.name} books for it.`
        : whereabouts(holding) && 'Not here with the party.'
      return { holding: toldHolding(holding), blocked }
    })
}

/** What somebody could hand over for a component, as players see it. */
export function componentCandidates(
  table: CampaignTable,
  payerId: string,
  { materialKey, minCopper }: Pick<ServiceComponent, 'materialKey' | 'minCopper'>,
  chosenId?: string,
): CarriedItem[] {
  const own = table.holdings.filter((holding) => holding.purseId === payerId && isItem(holding))
  return joinLikeLots(own, (id) => id === chosenId)
    .map(toldHolding)
    .filter((holding) => matchesMaterial(holding, materialKey))
    .map((holding) => {
      const worthless = holding.unitCopper < minCopper && `Worth less than ${formatCopper(minCopper)}.`
      const blocked = worthless || whereabouts(holding) || (holding.equipped ? 'Unequip it first.' : '')
      return { holding, blocked }
    })
}

/** An item that somebody has on them, or a refusal. */
export function checkCarriedItem(table: CampaignTable, holdingId: string, payerId: string, sentence: string): Holding {
  const holding = findById(table.holdings, holdingId)
  if (holding?.purseId !== payerId || !isItem(holding)) refuse(sentence)
  assertItemMovable(holding)
  return holding
}

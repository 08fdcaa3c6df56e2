import { compareNames } from '../../base/compare-names.ts'
import { findById } from '../../base/index-of-id.ts'
import { ceilCopper, Exact } from '../../base/money/exact.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { isLocationWithin, locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import type { CourierRecipient } from '../../records/places/service-routes.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isNpcVisible } from '../npcs/npc-presence.ts'
import { characterLocationId } from '../party/character-location.ts'
import { secretPeopleFor } from '../party/secret-people.ts'

/**
 * Whom a character can write to by courier: those it has spoken with. A player's copy lacks the places of people far
 * away, so it comes with the answer.
 */
export function courierRecipients(
  table: CampaignTable,
  { recipients, shopId, destinations = [], name: courier }: ServiceProvider,
  purseId: string,
): CourierRecipient[] {
  if (recipients) return recipients.filter((recipient) => recipient.purseId === purseId)
  const market = readMarket(table.journal.market)
  const { npcs, conversations } = readWorld(table.journal.world)
  const shop = findById(table.shops, shopId)
  // Where a hidden group is, no post finds its companions: it would tell the others.
  const secret = secretPeopleFor(table, { role: 'player', purseIds: [purseId] })
  const npcIds = new Set(conversations.filter((thread) => thread.purseId === purseId).map(({ npcId }) => npcId))
  return [...npcIds]
    .flatMap((npcId): CourierRecipient[] => {
      const [npc, account] = [findById(npcs, npcId), findById(table.purses, npcId)]
      if (!npc || !account || !isNpcVisible(npc, table)) return []
      const placeId = secret.has(npcId) ? null : characterLocationId(table, account)
      const around = new Set(locationChain(market, placeId).map(({ id }) => id))
      const isHere = shop?.locationId !== undefined && around.has(shop.locationId)
      const destination = destinations.find(({ locationId }) => around.has(locationId))
      const place = destination && findById(market.locations, destination.locationId)
      const blocked = isHere
        ? `${npc.name} is here. Talk to them instead.`
        : destination
          ? ''
          : `${courier} doesn't deliver to where ${npc.name} is.`
      return [
        {
          purseId,
          npcId,
          name: cutText(npc.name, 160),
          ...(destination && { ...destination, placeName: cutText(place?.name ?? '', 160) }),
          blocked: cutText(blocked, 300),
        },
      ]
    })
    .toSorted((a, b) => compareNames(a.name, b.name))
}

/** Whether a courier rides anywhere: to people in its own town nobody writes. */
export function postLeaves({ journal, shops }: CampaignTable, { shopId, destinations = [] }: ServiceProvider): boolean {
  const market = readMarket(journal.market)
  const home = findById(shops, shopId)?.locationId
  return destinations.some(({ locationId }) => !home || !isLocationWithin(market, locationId, home))
}

/** The price of a letter, for tenths of a mile and a price a mile. */
export function letterPriceCopper(deciMiles: number, mileCopper: number): number {
  return ceilCopper(Exact.of(mileCopper).times(deciMiles).over(10), 'Letter price exceeds the supported copper range.')
}

/** Whether a letter waits at its recipient's place until the DM decides. */
export function isHeldLetter({ status, progressDays, terms }: ServiceOrder): boolean {
  return terms.letter !== undefined && status === 'paused' && progressDays === terms.workDays
}

/** Why a letter that has arrived can't be handed over; empty when it can. */
export function letterHoldReason(table: CampaignTable, { terms: { letter } }: Pick<ServiceOrder, 'terms'>): string {
  if (!letter) return ''
  const { recipientNpcId, recipientName, placeName } = letter
  const npc = findById(readWorld(table.journal.world).npcs, recipientNpcId)
  const isThere = npc && findById(table.purses, recipientNpcId) && isNpcVisible(npc, table)
  return isThere ? '' : `Held at ${placeName}: ${recipientName} can't be found. The DM decides.`
}

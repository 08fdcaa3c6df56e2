/*
 * Works out what a character could hand back to the party, and captures the state behind that
 * choice so it can be compared later. The blockers give a sentence to show, or null when nothing
 * stands in the way. Both lists rest on the same item blocker, so a holding with units left is
 * either returnable or has a reason to stay. Neither list asks whether the purse itself may return
 * anything; that is a separate check for the caller. Nothing here writes to the table.
 */
import { compareNames } from '../../base/compare-names.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { countOf, byCodeUnit, byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import { readLootClaims } from '../../records/treasure/loot-claims.ts'
import { toldHolding } from '../items/told-holding.ts'
import { isServiceHolding } from '../market/merchant-buys.ts'
import { characterPlacement } from '../party/character-placement.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'
import { lootHash } from './loot-hash.ts'

/** Why a purse has nothing to return to the party, or null. */
export function returnToPartyBlocker(table: CampaignTable, purse: Purse | undefined): string | null {
  if (!purse) return 'This character no longer exists.'
  if (purse.kind !== 'character') return "Only a character's items and coins can be returned to the party."
  if (isExchangeTreasury(table, purse.id)) return 'An exchange treasury stays with its exchange.'
  const { inParty, visible } = characterPlacement(table, purse)
  // Both must hold to block the return: a hidden party member, or a visible character who is
  // elsewhere, gets null.
  return inParty && visible
    ? `${purse.name} is travelling with the party. Take them out of the party (or hide them) in Character locations first.`
    : null
}

export function canReturnToParty(table: CampaignTable, purse: Purse | undefined): boolean {
  return returnToPartyBlocker(table, purse) === null
}

/** Why a holding stays with its character, or null. */
export function itemReturnBlocker(holding: Holding): string | null {
  // The reasons below are shown as text, so they use the name that players were told, not the
  // recorded one. Being equipped or attuned does not hold an item back here.
  const { name } = toldHolding(holding)
  if (holding.kind !== 'item' || holding.deed || holding.property || isServiceHolding(holding))
    return `${name} is not a physical item. Properties stay with the character; transfer them with Give.`
  if (holding.custody || holding.reservedFor)
    return `Retrieve ${name} from its property first; stored or reserved goods cannot be returned.`
  return null
}

/** What a character could hand back, by the names that players read. */
export function returnableItems(table: CampaignTable, purseId: string): Holding[] {
  // Used-up holdings with quantity 0 are skipped, and equal names fall back to the id, which keeps
  // the order steady.
  return table.holdings
    .filter((holding) => holding.purseId === purseId && holding.quantity > 0 && itemReturnBlocker(holding) === null)
    .toSorted((a, b) => compareNames(toldHolding(a).name, toldHolding(b).name) || byId(a, b))
}

/** Why each of the other things stays with the character. */
export function keptGoodsReasons(table: CampaignTable, purseId: string): string[] {
  const held = table.holdings.filter((holding) => holding.purseId === purseId && holding.quantity > 0)
  return held.map(itemReturnBlocker).filter((reason) => reason !== null)
}

/** "3 items and 42 gp", or null for empty hands. */
export function returnableSummary(table: CampaignTable, purse: Purse): string | null {
  // Counts holdings, not units: a single stack of 20 is "1 item".
  const { length } = returnableItems(table, purse.id)
  const copper = coinsToCopper(purse.coins)
  const items = length > 0 && countOf(length, 'item')
  // A part that is zero is false and drops out, so coins alone give just the sum; with both gone
  // the joined text is empty and becomes null.
  return [items, copper > 0 && formatCopper(copper)].filter(Boolean).join(' and ') || null
}

/** What the DM agreed to: these things go back, whatever becomes of the rest, and these claims go with their character. */
export function returnTerms(table: CampaignTable, purseId: string, items: readonly { holdingId: string }[]): object {
  const { claims } = readLootClaims(table.journal.lootClaims)
  const things = items.map(({ holdingId }) => findById(table.holdings, holdingId))
  // Quantity is not among the terms, while a new name or unit value changes them. A thing that is
  // gone leaves undefined in its place. Claims are sorted, so their stored order makes no
  // difference.
  return {
    items: things.map((thing) => thing && [thing.id, thing.name, thing.unitCopper]),
    claims: claims.flatMap((claim) => (claim.purseId === purseId ? claim.holdingId : [])).toSorted(),
  }
}

/** Older clients send a fingerprint of all that the character owned. */
export function lootReturnFingerprint(table: CampaignTable, purseId: string, fundId: string): string {
  const purse = findById(table.purses, purseId)
  const fund = findById(table.purses, fundId)
  const { claims } = readLootClaims(table.journal.lootClaims)
  // The values are compared by position, so reordering or adding one changes every fingerprint.
  // Holdings and claims are sorted first, and an absent flag counts the same as false, so only
  // real differences show.
  return lootHash(
    canonicalJson({
      purse: purse ? [purse.id, purse.name, purse.kind, purse.coins, characterPlacement(table, purse)] : null,
      fund: fund ? [fund.id, fund.name, fund.kind] : null,
      holdings: table.holdings
        .filter((holding) => holding.purseId === purseId)
        .toSorted(byId)
        .map(({ id, name, quantity, unitCopper, attuned, equipped, uses }) => [
          id,
          name,
          quantity,
          unitCopper,
          attuned === true,
          equipped === true,
          uses?.current ?? null,
        ]),
      claims: claims
        .filter((claim) => claim.purseId === purseId)
        .toSorted((a, b) => byCodeUnit(a.holdingId, b.holdingId))
        .map(({ holdingId, choice }) => [holdingId, choice]),
    }),
  )
}

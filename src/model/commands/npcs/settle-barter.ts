/*
 * Checks and carries out a barter between two purses, either of which may belong to an NPC.
 * `checkTradeLots` looks at presence and goods, `assertCanSettle` adds the coins, and
 * `settleBarterTrade` writes only after both have passed. Checks read the table from before the
 * command, so neither side's half of the exchange influences the other's. The remaining functions
 * decide who may answer for a side, tell the sides the outcome and slim down decided offers.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper, maxCopper } from '../../base/money/coins.ts'
import { must, refuse, refuseFor } from '../../base/refusal.ts'
import { assertDistinct } from '../../checks/world/distinct.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { TradeSide } from '../../records/npcs/barter-trade.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { assertPropertyTransferable } from '../../rules/estates/property-transfer.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { changedGoods, coinsFault, goodsFault } from '../../rules/npcs/barter/trade-side.ts'
import { controlsNpc, npcPresentForGroups } from '../../rules/npcs/npc-presence.ts'
import { purseStandpoints } from '../../rules/party/group-members.ts'
import { publicName } from '../../rules/party/public-name.ts'
import type { CommandContext } from '../command-context.ts'
import { moveLot } from '../move-lot.ts'
import type { Terms } from '../terms.ts'
import { writeNews } from '../write-news.ts'

interface BothSides {
  left: TradeSide
  right: TradeSide
}

const unavailable = 'This NPC is not available for bartering at the current location.'

/** The purse for which the actor may answer in a trade. */
export function tradeSideAccount(context: CommandContext, purseId: string): Purse {
  const { before, actor } = context
  const onlyTheirs = 'Only this participant or the DM can decide their side of the trade.'
  const purse = findById(before.purses, purseId)
  // A player gets the same sentence for a purse that doesn't exist as for one that isn't theirs;
  // only the DM learns that it is gone.
  if (!purse) refuse(actor.role === 'dm' ? 'This trade account no longer exists.' : onlyTheirs)
  const npc = findById(readWorld(before.journal.world).npcs, purseId)
  // An NPC's side belongs to whoever controls the NPC, any other purse to its owner.
  must(npc ? controlsNpc(npc, actor) : context.owns(purseId), onlyTheirs)
  return purse
}

/** Both sides agreed to what was laid out, not to what may have become of it. */
export function lotTerms(table: CampaignTable, { left, right }: BothSides): Terms {
  // The terms expect an empty list of changes, and the names of the changed goods are told along
  // with the refusal.
  const changed = changedGoods(table, left, right)
  return {
    'An offered lot changed. Review a fresh offer before accepting.': [
      changed,
      [],
      { told: `Changed: ${changed.join(', ')}.` },
    ],
  }
}

/** Whether all that was offered is still there, and may change hands. */
export function checkTradeLots({ before }: CommandContext, { left, right }: BothSides, isPlayer = false): void {
  // Who is there comes first: of somebody elsewhere, players learn nothing by what they offer.
  for (const [side, other] of [
    [left, right],
    [right, left],
  ] as const) {
    // For a player, a missing purse sounds just like an NPC who is elsewhere.
    must(findById(before.purses, side.purseId), isPlayer ? unavailable : 'Trade account no longer exists.')
    const npc = findById(readWorld(before.journal.world).npcs, side.purseId)
    // Presence is judged from where the other side stands, hence the loop in both directions. A
    // side that isn't an NPC passes without this check.
    const isHere = npc?.barterAllowed && npcPresentForGroups(npc, before, purseStandpoints(before, other.purseId))
    must(!npc || isHere, unavailable)
  }
  refuseFor(goodsFault(before, left, right))
  // Distinctness is checked for each side on its own, before its lots are looked at one by one:
  // the same holding in two lines would otherwise be moved twice.
  for (const side of [left, right]) {
    assertDistinct(
      side.items.map(({ holdingId }) => holdingId),
      'offered item',
    )
    for (const { holdingId } of side.items) {
      const holding = findById(before.holdings, holdingId)
      if (!holding) continue
      assertItemMovable(holding)
      must(!holding.service, 'Services cannot be transferred.')
      if (holding.kind === 'property') assertPropertyTransferable(before, holdingId)
    }
  }
}

/** All that can refuse an exchange. With it go the purses, and by how much each changes. */
export function assertCanSettle(context: CommandContext, sides: BothSides) {
  const { before } = context
  const { left, right } = sides
  checkTradeLots(context, sides)
  const change = (side: TradeSide, copper: number) => {
    const purse = findById(before.purses, side.purseId) ?? refuse('Trade account no longer exists.')
    // The fault is sought in the side as it was offered, while the limit below applies to the
    // balance after the net change.
    refuseFor(coinsFault(before, side))
    must(coinsToCopper(purse.coins) + copper <= maxCopper, 'The resulting coin balance is too large.')
    return { purse, copper }
  }
  // Only the difference changes hands. If the left offers 300 copper and the right 100, `net` is
  // -200: the left loses 200 and the right gains 200.
  const net = right.copper - left.copper
  return [change(left, net), change(right, -net)] as const
}

/** Both sides exchange what they offered, or nothing happens. */
export function settleBarterTrade(context: CommandContext, sides: BothSides): void {
  const { before, run } = context
  const { left, right } = sides
  // Has to come before the first write, since it holds the refusals for the whole exchange.
  const [first, second] = assertCanSettle(context, sides)
  for (const [{ purse, copper }, other] of [
    [first, second],
    [second, first],
  ] as const) {
    // An even trade leaves the coins alone, yet each side still gets its ledger line. The purse id
    // in the suffix keeps the two lines of one command apart.
    if (copper !== 0 && context.find('purses', purse.id)) context.changeCoins(purse.id, copper)
    context.writeLedgerLine(
      {
        purseId: purse.id,
        summary: `Barter completed with ${publicName(before, other.purse)}`,
        copper,
        transactionType: 'transfer',
      },
      `-${purse.id}`,
    )
  }
  // Goods cross over: what the left offered goes to the second purse, and what the right offered
  // to the first.
  for (const [side, recipient, name] of [
    [left, second.purse, 'left'],
    [right, first.purse, 'right'],
  ] as const) {
    // Ids grow out of the command's id, the side and the position, for instance "-left" and then
    // "-0". A replay gives the same ids, and the lots of the two sides can't collide.
    const transferId = derivedId(run.command.id, `-${name}`)
    for (const [index, { holdingId, quantity }] of side.items.entries()) {
      const lotId = derivedId(transferId, `-${index}`)
      moveLot(context, { holdingId, quantity, recipient, lotId, transferId })
    }
  }
}

/** Tells sides of an offer what became of it: for one of the world's people, whoever speaks for them. */
export function tellSides(
  context: CommandContext,
  sides: readonly { purseId: string }[],
  told: { text: string; lines?: string[] },
): void {
  const { npcs } = readWorld(context.before.journal.world)
  // An NPC lent to a player reaches that player's purse. One without a controller, like any
  // character, is addressed by its own id.
  for (const { purseId } of sides)
    writeNews(context, findById(npcs, purseId)?.controllerPurseId ?? purseId, { offer: true, ...told })
}

/** A decided offer never moves anything again: its copies of the goods go on without their pictures. */
export function withoutPictures(side: TradeSide): TradeSide {
  return { ...side, items: side.items.map((item) => ({ ...item, before: pictureless(item.before) })) }
}

function pictureless(text: string): string {
  // Spares texts without pictures the parsing and returns them exactly as they were.
  if (!text.includes('data:image/')) return text
  const isPicture = (value: unknown) => typeof value === 'string' && value.startsWith('data:image/')
  return JSON.stringify(JSON.parse(text), (_, value: unknown) => {
    // Pictures in a list are filtered out here, because `JSON.stringify` would turn an undefined
    // entry into null. As a property, an undefined value simply disappears together with its key.
    if (Array.isArray(value)) return value.filter((entry) => !isPicture(entry))
    return isPicture(value) ? undefined : value
  })
}

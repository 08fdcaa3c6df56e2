/*
 * Draws random commands about the people of the world and the trades made with them. Makers create
 * and change NPCs, lay goods on the table through someGoods, and then answer what is open: pending
 * trades, and barter attempts by their status. Answers carry the id and revision of what they
 * answer, read from the table at that moment, so a trade or attempt has to be there before they
 * can hit one. An NPC's purse and goods are found under the NPC's own id.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { TradeSide } from '../../records/npcs/barter-trade.ts'
import { serviceProviderKinds } from '../../records/places/service-kinds.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { toldHoldingJson } from '../../rules/items/told-holding.ts'
import { barterReply, quoteNpcBarter, readNpcBarter } from '../../rules/npcs/barter/quote-npc-barter.ts'
import { dm } from '../campaign.ts'
import type { Chance } from './chance.ts'
import { type CommandMaker, byPlayersAlone } from './command-maker.ts'
import { someBusiness } from './open-for-business.ts'

/** Some of what a purse has, as it is laid on the table; now and then more than there is. */
function someGoods({ holdings, purses }: CampaignTable, purseId: string, chance: Chance): TradeSide {
  const own = holdings.filter((holding) => holding.purseId === purseId)
  // The quantity is 1 to 3, and for small holdings at most one more than there is: a holding of 1
  // gives 1 or 2, a holding of 5 gives 1 to 3.
  const items = chance.some(own, 2).map((holding) => ({
    holdingId: holding.id,
    quantity: 1 + chance.below(Math.min(3, holding.quantity + 1)),
    before: toldHoldingJson(holding),
  }))
  const purse = purses.find(({ id }) => id === purseId)
  // A third of the purse, rounded up, so that one offer does not usually empty it.
  const most = purse ? Math.ceil(coinsToCopper(purse.coins) / 3) : 0
  // The first factor makes half the offers free of coin. Otherwise 100 copper give a `most` of 34
  // and an offer of 0 to 35. An empty or unknown purse can still offer 1 copper, which is more
  // than it has.
  return { purseId, copper: chance.below(2) * chance.below(most + 2), items }
}

const worldOf = ({ journal }: CampaignTable) => readWorld(journal.world)

const someBarter: CommandMaker<'npc-barter-offer'> = (table, chance) => {
  // Two draws in three go to the NPC that openForBusiness brings to the party; the rest go to
  // anybody in the world.
  const npcId = chance.below(3) ? someBusiness(table).npcId : (chance.pick(worldOf(table).npcs)?.id ?? '')
  const offer = { npcId, purseId: 'ana', give: someGoods(table, 'ana', chance), ask: someGoods(table, npcId, chance) }
  // Four times in five the reply is worked out by quoting this very offer, so it fits the table;
  // otherwise it is plainly 'dm'.
  const reply = chance.below(5) ? barterReply(quoteNpcBarter(table, dm, offer)) : 'dm'
  return { kind: 'npc-barter-offer', ...offer, reply }
}

/** What a player lays on the table of somebody who is there, or says to them. */
const someTalk: CommandMaker<'trade-offer' | 'npc-message'> = (table, chance) => {
  const { npcId } = someBusiness(table)
  // Half the talk is a message; the other half is a new trade, with a null revision because there
  // is none yet.
  if (chance.below(2)) return { kind: 'npc-message', npcId, purseId: 'ana', asNpc: false, text: 'What news?' }
  return {
    kind: 'trade-offer',
    tradeId: `trade-${chance.below(1_000_000)}`,
    revision: null,
    actorId: 'ana',
    left: someGoods(table, 'ana', chance),
    right: someGoods(table, npcId, chance),
    note: '',
  }
}

/** People of the world, and trade with them and with each other. */
export const randomNpcCommands = [
  (table, chance) => {
    // Only three ids are possible, so a later draw can name an NPC that already exists.
    const npcId = `npc-${chance.below(3)}`
    const [place] = readMarket(table.journal.market).locations
    // The NPC starts where the party's market location is, else at the first known place, else at
    // 'nowhere'. Three in four have no controlling purse; the others are given to 'ben'.
    return {
      kind: 'npc-create',
      npc: {
        id: npcId,
        name: `Trader ${npcId}`,
        description: '',
        locationId: readMarket(table.journal.market).currentLocationId ?? place?.id ?? 'nowhere',
        visible: chance.below(6) > 0,
        barterAllowed: true,
        controllerPurseId: chance.below(4) ? null : 'ben',
      },
      copper: 0,
      inventory: [{ name: 'Amber', quantity: 5, unitCopper: 300, notes: '', category: 'jewels' }],
    }
  },
  (table, chance) => {
    const npc = chance.pick(worldOf(table).npcs)
    // The other fields are kept by the spread; the services are copied into a new array.
    return {
      kind: 'npc-save',
      before: npc,
      npc: { ...npc, services: [...serviceProviderKinds], blacksmithServices: true },
    }
  },
  (table, chance) => {
    const npc = chance.pick(worldOf(table).npcs)
    const purse = table.purses.find(({ id }) => id === npc?.id)
    const holding = chance.pick(table.holdings.filter(({ purseId }) => purseId === npc?.id))
    // All four candidates are built before one is picked, so the draws inside them are used up
    // whichever is sent.
    return chance.pick([
      { kind: 'npc-funds', npcId: npc?.id, before: purse && coinsToCopper(purse.coins), copper: chance.below(9000) },
      { kind: 'npc-item', npcId: npc?.id, item: { name: 'Salt', quantity: 4, unitCopper: 5, notes: '' } },
      { kind: 'npc-remove-item', npcId: npc?.id, holdingId: holding?.id, before: canonicalJson(holding ?? null) },
      { kind: 'npc-message', npcId: npc?.id, purseId: 'ana', asNpc: chance.below(2) === 1, text: 'Good day.' },
    ])
  },
  (table, chance) => {
    const { npcs, companionFundsVisible = false } = worldOf(table)
    const npc = chance.pick(npcs)
    const tries = readNpcBarter(worldOf(table)).attempts
    const attempt = chance.pick(tries)
    const thread = chance.pick(worldOf(table).conversations)
    // Points at the last message of the thread; all three are undefined when there is no
    // conversation.
    const [npcId, purseId, messageId] = [thread?.npcId, thread?.purseId, thread?.messages.at(-1)?.id]
    return chance.pick([
      { kind: 'companion-funds-visibility', before: companionFundsVisible, visible: !companionFundsVisible },
      { kind: 'npc-barter-npc', npcId: npc?.id, before: npc?.barter ?? null, config: { stance: 'shrewd' } },
      { kind: 'npc-message-heard', npcId, purseId, messageId },
      { kind: 'npc-barter-clear-wait', attemptId: attempt?.id, revision: attempt?.revision },
    ])
  },
  (table, chance) => {
    const trade = chance.pick(worldOf(table).trades.filter(({ status }) => status === 'pending'))
    // A pending trade keeps its two sides. Without one, two purses are drawn independently and may
    // turn out the same.
    const [left, right] = trade
      ? [trade.left.purseId, trade.right.purseId]
      : [chance.pick(table.purses)?.id ?? '', chance.pick(table.purses)?.id ?? '']
    // On a pending trade this is a counter-offer by the side whose answer is awaited, at the
    // trade's present revision. Otherwise the left side opens a new trade.
    return {
      kind: 'trade-offer',
      tradeId: trade?.id ?? `trade-${chance.below(1_000_000)}`,
      revision: trade?.revision ?? null,
      actorId: trade?.awaitingId ?? left,
      left: someGoods(table, left, chance),
      right: someGoods(table, right, chance),
      note: '',
    }
  },
  (table, chance) => {
    const trade = chance.pick(worldOf(table).trades.filter(({ status }) => status === 'pending'))
    // 'accepted' stands twice, so half the decisions accept.
    const decision = chance.pick(['accepted', 'accepted', 'declined', 'cancelled'] as const)
    return {
      kind: 'trade-decision',
      tradeId: trade?.id,
      revision: trade?.revision,
      actorId: trade?.awaitingId,
      decision,
    }
  },
  (table, chance) => {
    const { revision, rules } = readNpcBarter(worldOf(table))
    const mode = chance.pick(['dm', 'confirm', 'auto'] as const)
    // Spread after the present rules, these override them: high caps and no cooldown leave room
    // for many barters in a row.
    const larger = {
      offerCapCopper: 1_000_000,
      dailyCapCopper: 10_000_000,
      cooldownMinutes: 0,
      unreferencedToDm: false,
    }
    return { kind: 'npc-barter-rules', revision, rules: { ...rules, ...larger, mode } }
  },
  byPlayersAlone(someTalk),
  someBarter,
  someBarter,
  (table, chance) => {
    const { attempts } = readNpcBarter(worldOf(table))
    const waiting = chance.pick(attempts.filter(({ status }) => status === 'countered' || status === 'queued'))
    const answers = ['accept-counter', 'accept-counter', 'decline-counter'] as const
    // A queued attempt can only be cancelled here; a countered one is accepted two times in three.
    const decision = waiting?.status === 'queued' ? 'cancel' : chance.pick(answers)
    return { kind: 'npc-barter-decide', attemptId: waiting?.id, revision: waiting?.revision, decision }
  },
  (table, chance) => {
    const { attempts } = readNpcBarter(worldOf(table))
    const waiting = chance.pick(attempts.filter(({ status }) => status === 'confirm' || status === 'queued'))
    // The choices follow the status: an attempt in 'confirm' is confirmed or overruled, and a
    // queued one is rolled or settled by hand. The counter of 50 copper goes along whichever
    // action is drawn.
    const action = chance.pick(
      waiting?.status === 'confirm'
        ? (['confirm', 'overrule'] as const)
        : (['roll', 'accept', 'decline', 'counter'] as const),
    )
    return {
      kind: 'npc-barter-resolve',
      attemptId: waiting?.id,
      revision: waiting?.revision,
      action,
      counterCopper: 50,
      reason: 'Fair is fair.',
    }
  },
] as const satisfies readonly CommandMaker[]

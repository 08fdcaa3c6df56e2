/*
 * Turns an offer between a party character and an NPC into a quote. quoteNpcBarter first checks
 * who trades and whether the goods are there, then values both sides in copper and forms their
 * ratio in thousandths. That ratio decides between accepting, refusing and a check, and it feeds
 * the DC, the band and the position. Attempts of the last day come in twice: accepted ones fill
 * the NPC's appetite and count towards the caps, failed ones go into the DC, the limit on tries
 * and the lock. The result goes to players without its sums, and its kind picks the reply that
 * commits the offer.
 */
import { groupBy } from '../../../base/group-by.ts'
import { findById } from '../../../base/index-of-id.ts'
import { Exact } from '../../../base/money/exact.ts'
import { formatCopper } from '../../../base/money/money-text.ts'
import { must, refuse, refuseFor } from '../../../base/refusal.ts'
import { remembered } from '../../../base/remembered.ts'
import { countOf } from '../../../base/text.ts'
import type { Actor } from '../../../records/actor.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import { parseFinance } from '../../../records/finance/finance-state.ts'
import type { Holding } from '../../../records/items/holding.ts'
import type { TradeSide } from '../../../records/npcs/barter-trade.ts'
import type { JudgedOffer, NpcBarterAttempt } from '../../../records/npcs/npc-barter-attempt.ts'
import type { NpcBarterRules } from '../../../records/npcs/npc-barter-rules.ts'
import { type NpcBarterState, npcBarterStateSchema } from '../../../records/npcs/npc-barter-state.ts'
import type { barterReplies } from '../../../records/npcs/npc-barter-words.ts'
import type { Npc } from '../../../records/npcs/npc.ts'
import { readWorld, type WorldState } from '../../../records/world/world-state.ts'
import { campaignMinute, minutesOfDay } from '../../finance/campaign-minute.ts'
import { assertItemMovable } from '../../items/item-movable.ts'
import { isOneOf } from '../../market/merchant-buys.ts'
import { gatherLikeLots } from '../../items/like-lots.ts'
import { toldHolding, toldValue } from '../../items/told-holding.ts'
import { purseStandpoints } from '../../party/group-members.ts'
import { barterCoinsToAdd } from '../../prices/barter-valuation.ts'
import { npcPresentForGroups } from '../npc-presence.ts'
import { type BarterMode, npcBarterMode, npcBarterStance, noTradeReason, npcTradesAlone } from './barter-lines.ts'
import {
  barterChance,
  barterDc,
  offerBand,
  type OfferBand,
  offerPosition,
  persuasionModifier,
  stanceDcOffsets,
} from './barter-odds.ts'
import { coinsFault, goodsFault, readLot } from './trade-side.ts'

/**
 * One shared object stands in wherever a world has no barter state, so nobody may modify it in
 * place.
 */
const noBarter: NpcBarterState = npcBarterStateSchema.parse({})

export function readNpcBarter(world: Pick<WorldState, 'npcBarter'>): NpcBarterState {
  return world.npcBarter ?? noBarter
}

/**
 * `give` leaves the character's purse and `ask` leaves the NPC's: assertPartners refuses an offer
 * whose sides name other purses.
 */
export interface BarterOffer {
  npcId: string
  purseId: string
  give: TradeSide
  ask: TradeSide
}

/** How an NPC sees an offer: all of it is for the rules and the DM. */
export interface NpcBarterQuote extends JudgedOffer {
  /** What this offer alone gives and takes: `received` and `given` hold the day's earlier trades too. */
  own: { received: number; given: number }
  mode: BarterMode
  cha: number | null
  /** The lowest result of the die that succeeds. */
  need: number
  band: OfferBand
  /** Its place on a scale from 0 to 100. */
  position: number
  /** The coins that would make a check needless. */
  addCopper: number
  /** Until this campaign minute, neither this nor a worse offer is heard. */
  locked: { until: number } | null
  unwanted: readonly string[]
  /**
   * Names from both sides of the offer for which no value was found; they count as 0 copper in the
   * sums.
   */
  unreferenced: readonly string[]
}

/** What players may know of it. */
export type PlayerBarterQuote = Omit<NpcBarterQuote, 'received' | 'given' | 'ratio' | 'own'>

/**
 * The type and the rest pattern both work by leaving out, so a field added to NpcBarterQuote
 * reaches players unless it is named in both places.
 */
export function playerBarterQuote(quote: NpcBarterQuote): PlayerBarterQuote {
  const { received: _r, given: _g, ratio: _t, own: _o, ...shown } = quote
  return shown
}

export type BarterReply = (typeof barterReplies)[number]

const replies = { check: 'persuade', accept: 'offer', refuse: 'too-low', dm: 'dm' } as const

/** The answer that commits an offer as it was judged. */
export function barterReply({ kind }: Pick<JudgedOffer, 'kind'>): BarterReply {
  return replies[kind]
}

/** Whose tries count together. */
export function barterAccountKey(actor: Actor, purseId: string): string {
  // The DM acts for many characters, so their tries count by character. A player's count by
  // account, whichever character they use, or by seat when there is no account.
  if (actor.role === 'dm') return `character:${purseId}`
  return actor.accountId ? `account:${actor.accountId}` : `seat:${actor.id}`
}

/** Goods of one kind share the NPC's appetite of the day. */
function barterItemKey({ commodityId, name }: Pick<Holding, 'commodityId' | 'name'>): string {
  // The prefixes keep a commodity's id apart from an equal name. “ Rope ” and “rope” both become
  // `n:rope`.
  return commodityId ? `c:${commodityId}` : `n:${name.trim().toLowerCase()}`
}

/**
 * Whether an attempt makes the next one harder. What the DM decided, or forgave, doesn't. A throw that failed does, unless
 * a deal came of it: while its counter-offer or the DM's consent is awaited, too, or it could be repeated until one succeeds.
 */
export function countsAsFailedTry({ cleared, status, roll, quote }: NpcBarterAttempt): boolean {
  // An accepted deal clears even a failed throw.
  if (cleared || status === 'accepted') return false
  // Without a throw the DC is compared with itself, so an attempt that still waits doesn't count.
  // With a DC of 15, a total of 11 counts and 15 doesn't. A refused attempt counts whatever was
  // thrown.
  return status === 'refused' || (roll?.total ?? quote.dc) < quote.dc
}

/** There may be thousands of attempts, and a quote is made with every key. */
const attemptsByNpc = remembered((attempts: readonly NpcBarterAttempt[]) => groupBy(attempts, ({ npcId }) => npcId))

export function npcAttempts({ attempts }: NpcBarterState, npcId: string): readonly NpcBarterAttempt[] {
  return attemptsByNpc(attempts).get(npcId) ?? []
}

interface QuoteOptions {
  /** An attempt that is judged again doesn't count against itself. */
  excludeAttemptId?: string
  /** What the DM says that goods without a reference price are worth. */
  values?: readonly { holdingId: string; copper: number }[]
  /** The DM decides already: nothing is sent there. */
  ignoreCaps?: boolean
}

/** Judges an offer to an NPC by the campaign's rules; it changes nothing. */
export function quoteNpcBarter(
  campaign: CampaignTable,
  actor: Actor,
  offer: BarterOffer,
  options: QuoteOptions = {},
): NpcBarterQuote {
  // Everything below reads `table` and not `campaign`, so that the checks and the valuing see the
  // same lots.
  const table = gatherLikeLots(campaign, [...offer.give.items, ...offer.ask.items])
  const state = readNpcBarter(readWorld(table.journal.world))
  const { rules } = state
  const npc = assertPartners(table, actor, offer)
  // Goods are checked on both sides, but coins on the giving side alone: an NPC who can't pay is a
  // matter for the DM, which `toDm` handles further down.
  refuseFor(goodsFault(table, offer.ask, offer.give) ?? coinsFault(table, offer.give))
  const minute = campaignMinute(parseFinance(table.journal.finance))
  // A rolling day, not one that starts at midnight; an attempt exactly `minutesOfDay` old still
  // counts. The excluded attempt drops out of the trades and the failed tries alike.
  const today = npcAttempts(state, npc.id).filter(
    (attempt) => attempt.minute >= minute - minutesOfDay && attempt.id !== options.excludeAttemptId,
  )
  const traded = today.filter(({ status }) => status === 'accepted')
  const asked = valueAsked(table, offer)
  const offered = valueOffered(table, { offer, npc, rules, traded, values: options.values ?? [] })
  const own = { received: offered.copper, given: asked.copper }
  // Goods without any value are enough to pass, or an offer of unreferenced goods could not reach
  // the DM.
  must(
    own.received > 0 || own.given > 0 || offer.give.items.length > 0 || offer.ask.items.length > 0,
    'Put something in the offer first.',
  )
  const reasons = [...offered.reasons]
  const earlier = { received: sumOf(traded, 'received'), given: sumOf(traded, 'given') }
  const combined = rules.combineTrades && traded.length > 0
  // A single good trade can't be judged apart from the day's others here: what was gained or lost
  // earlier moves the ratio of this offer too.
  if (combined) {
    const trades = traded.length === 1 ? 'an earlier trade' : countOf(traded.length, 'earlier trade')
    reasons.push(`Judged together with ${trades} with ${npc.name} today.`)
  }
  const received = own.received + (combined ? earlier.received : 0)
  const given = own.given + (combined ? earlier.given : 0)
  const ratio = ratioOf(received, given)

  const account = barterAccountKey(actor, offer.purseId)
  // Without `partyMemory`, a match of either the account or the character is enough. So a player
  // doesn't start afresh with another character, nor does a character in another player's hands.
  const failed = today.filter(
    (attempt) =>
      countsAsFailedTry(attempt) &&
      (rules.partyMemory || attempt.account === account || attempt.purseId === offer.purseId),
  )
  const { bonus, cha, advantage } = persuasionModifier(table, offer.purseId)
  const dc = barterDc(ratio, stanceDcOffsets[npcBarterStance(npc, rules)], failed.length, rules.repeatDc)
  const unreferenced = [...asked.unreferenced, ...offered.unreferenced]

  const byRules = kindOf(ratio, rules)
  // The first reason found is the one that is told. With `ignoreCaps` there is none, and the kind
  // by the rules stands.
  const toDm = (): string | undefined => {
    if (options.ignoreCaps) return undefined
    if (unreferenced.length > 0 && rules.unreferencedToDm)
      return `${unreferenced.join(', ')}: no reference price, so the DM values it.`
    // Both caps measure what the NPC gives, and the daily one adds earlier trades even when the
    // rules don't combine them. With caps of 5000 and 8000, an offer that asks for 3000 after 6000
    // goes to the DM, as 9000 is over the second.
    if (own.given > rules.offerCapCopper || earlier.given + own.given > rules.dailyCapCopper)
      return `Bigger than ${npc.name} trades on their own: the DM decides.`
    // With a limit of 3, the offer that follows three failed tries goes to the DM.
    if (failed.length >= rules.attemptsBeforeQueue) return `Too many tries with ${npc.name} today: the DM decides.`
    // An offer that is refused anyway needs no coins from the NPC, so their purse matters for the
    // other kinds alone.
    if (byRules !== 'refuse' && coinsFault(table, offer.ask))
      return `${npc.name} can't pay ${formatCopper(offer.ask.copper)}: the DM decides.`
    return undefined
  }
  const dmReason = toDm()
  if (dmReason) reasons.push(dmReason)
  // A reason for the DM replaces any kind, a refusal as well as an acceptance.
  const kind = dmReason ? 'dm' : byRules
  if (offered.unwanted.length > 0) reasons.push(`${npc.name} shows no interest in ${offered.unwanted.join(', ')}.`)

  // `need` leaves out the bonus: a DC of 15 with a bonus of 4 needs an 11. `addCopper` is 0 for
  // what is accepted already and for what the DM decides. A lock is reported here but doesn't stop
  // the quote.
  return {
    mode: npcBarterMode(npc, rules),
    kind,
    received,
    given,
    own,
    ratio,
    dc,
    bonus,
    advantage,
    cha,
    chance: barterChance(dc, bonus, advantage),
    need: dc - bonus,
    repeat: failed.length,
    combined,
    band: offerBand(ratio, rules),
    position: offerPosition(ratio, rules),
    addCopper: kind === 'check' || kind === 'refuse' ? barterCoinsToAdd(given, received, rules.acceptPercent) : 0,
    locked: lockOf(failed, { ratio, minute, cooldownMinutes: rules.cooldownMinutes }),
    unwanted: offered.unwanted,
    unreferenced,
    reasons,
  }
}

const notHere = 'This NPC is no longer here.'

/** Who trades with whom, if they can. */
function assertPartners(table: CampaignTable, actor: Actor, { npcId, purseId, give, ask }: BarterOffer): Npc {
  const npc = findById(readWorld(table.journal.world).npcs, npcId) ?? refuse(notHere)
  // The DM may trade from anywhere. Players get the same words for an absent NPC as for an unknown
  // one, so the message doesn't tell them which it is.
  must(actor.role === 'dm' || npcPresentForGroups(npc, table, purseStandpoints(table, purseId)), notHere)
  must(npcTradesAlone(npc), noTradeReason(npc))
  const purse = findById(table.purses, purseId)
  must(
    purse?.kind === 'character' && !purse.nonParty && purse.control !== 'npc',
    "Choose one of the party's characters.",
  )
  // goodsFault and coinsFault look up owners by the purse ids of the sides, so these have to match
  // the conversation before those checks run.
  must(give.purseId === purseId && ask.purseId === npcId, "The offer's sides don't match this conversation.")
  return npc
}

/**
 * Asked goods count at their full told value; `receivePercent` applies to what the NPC gets.
 * Asking for 50 copper and 3 pieces at 20 comes to 110.
 */
function valueAsked({ holdings }: CampaignTable, { ask }: BarterOffer) {
  const unreferenced: string[] = []
  let { copper } = ask
  for (const { holdingId, quantity } of ask.items) {
    const holding = findById(holdings, holdingId)
    if (!holding) continue
    const unit = toldValue(holding)
    if (unit === undefined) unreferenced.push(toldHolding(holding).name)
    copper += (unit ?? 0) * quantity
  }
  return { copper, unreferenced }
}

interface Offered {
  offer: BarterOffer
  npc: Npc
  rules: NpcBarterRules
  /** What the NPC bought already today fills its appetite. */
  traded: readonly NpcBarterAttempt[]
  values: readonly { holdingId: string; copper: number }[]
}

/**
 * Works through the given lots in order, and each counted one uses up some of the NPC's appetite
 * for its kind. Coins count in full, without the percentage.
 */
function valueOffered({ holdings }: CampaignTable, { offer, npc, rules, traded, values }: Offered) {
  const { unitCap, receivePercent } = rules
  const taken = new Map<string, number>()
  const take = (key: string, quantity: number) => taken.set(key, (taken.get(key) ?? 0) + quantity)
  // The lot may have changed hands since, so its kind is read from the record made with the offer.
  // A record that can't be read, or that is of another lot, fills no appetite.
  for (const { holdingId, quantity, before } of traded.flatMap(({ give }) => give.items)) {
    const holding = readLot(before)
    if (holding?.id === holdingId) take(barterItemKey(holding), quantity)
  }
  const [unwanted, unreferenced, reasons]: [string[], string[], string[]] = [[], [], []]
  const wants = npc.barter?.wants
  let { copper } = offer.give
  for (const { holdingId, quantity } of offer.give.items) {
    const holding = findById(holdings, holdingId)
    if (!holding) continue
    assertItemMovable(holding)
    const { name, category: _, ...shown } = toldHolding(holding)
    // Without a list of wants the NPC takes any kind. Unwanted goods add no copper and use up no
    // appetite.
    if (wants && !isOneOf(holding, wants)) {
      unwanted.push(name)
      continue
    }
    const said = values.find((value) => value.holdingId === holdingId)?.copper
    // What the DM says comes first. A value that a player set isn't taken as a reference, so
    // without the DM's word such goods are listed as unreferenced.
    const unit = said ?? (holding.valueSource === 'player' ? undefined : toldValue(holding))
    if (unit === undefined) {
      unreferenced.push(name)
      continue
    }
    const key = barterItemKey({ name, ...shown })
    // With a cap of 5 and 3 taken today, 2 of 4 pieces count. The outer `max` keeps the count at 0
    // once more than the cap was taken.
    const counted = Math.min(quantity, Math.max(0, unitCap - (taken.get(key) ?? 0)))
    // The whole quantity is noted, not just what counted: a second lot of the same kind then finds
    // the appetite used up.
    take(key, quantity)
    if (counted < quantity) reasons.push(`${npc.name} only wants ${unitCap} ${name} a day.`)
    // Rounded down once per lot, after the percentage: 3 pieces at 15 copper and 50 percent are
    // 22, not 22.5.
    copper += Exact.of(unit * counted)
      .times(receivePercent)
      .over(100)
      .floor()
  }
  return { copper, unwanted, unreferenced, reasons }
}

const sumOf = (attempts: readonly NpcBarterAttempt[], side: 'received' | 'given') =>
  attempts.reduce((sum, { quote }) => sum + quote[side], 0)

/** Also that of a gift, for which nothing is given. */
export const mostRatio = 1_000_000_000

function ratioOf(received: number, given: number): number {
  // With nothing asked there is nothing to divide by: a gift gets the highest ratio, and an offer
  // without value on either side gets 0.
  if (given === 0) return received === 0 ? 0 : mostRatio
  // In thousandths, rounded down: 95 received for 120 given is 791.
  return Math.min(mostRatio, Math.floor((received * 1000) / given))
}

/**
 * Percentages become thousandths by the factor 10. With 100 to accept and 60 to refuse, 1000 is
 * accepted, 599 refused, and 600 to 999 need a check.
 */
function kindOf(ratio: number, { acceptPercent, refusePercent }: NpcBarterRules): JudgedOffer['kind'] {
  if (ratio >= acceptPercent * 10) return 'accept'
  return ratio < refusePercent * 10 ? 'refuse' : 'check'
}

interface NextTry {
  ratio: number
  minute: number
  cooldownMinutes: number
}

/** A clearly better offer is always heard. */
function lockOf(failed: readonly NpcBarterAttempt[], { ratio, minute, cooldownMinutes }: NextTry) {
  // Doesn't rely on the order of the attempts; of two in the same minute, the one further on in
  // the list wins.
  const last = failed.reduce<NpcBarterAttempt | undefined>(
    (latest, attempt) => (latest && latest.minute > attempt.minute ? latest : attempt),
    undefined,
  )
  if (!last || cooldownMinutes === 0) return null
  const until = last.minute + cooldownMinutes
  // Better means at least 100 thousandths more than the last failed try. After one at minute 500
  // with a ratio of 700 and a cooldown of 60, an offer of 750 at minute 540 is locked until 560,
  // while one of 800 is heard.
  return until > minute && ratio < last.quote.ratio + 100 ? { until } : null
}

/*
 * Turns a request to divide treasure-pool lots into a plan, without moving anything. Each lot is
 * first checked against the pool, then its shares come from the DM's own choice, from even shares
 * with rolls for the remainder, or from taking turns. All three ways end in the same step, which
 * checks the sum, labels each award with the claim behind it and sorts the recipients. Lots are
 * planned in the order requested, and that order matters for taking turns, since one turn order
 * runs through them all.
 */
import { findById } from '../../../base/index-of-id.ts'
import { must, refuse } from '../../../base/refusal.ts'
import { cutText } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { Purse } from '../../../records/characters/purse.ts'
import type { Holding } from '../../../records/items/holding.ts'
import { type PoolClaim, readLootClaims } from '../../../records/treasure/loot-claims.ts'
import type { LootResolution } from '../../../records/treasure/loot-resolution.ts'
import { toldHolding } from '../../items/told-holding.ts'
import { isNpcCharacter } from '../../party/character-placement.ts'
import { partyFundIds } from '../../party/party-funds.ts'
import { splitRecipientProblem } from '../../splits/plan-coin-split.ts'
import type { FavourTotals } from '../favour-totals.ts'
import { compareClaimants, lotClaims, poolClaimants } from '../pool-lots.ts'
import type { RequestedLot, ResolutionRequest } from './resolution-request.ts'
import { type RollRecord, type RollSource, rollForRemainder } from './roll-off.ts'
import { TurnOrder } from './turn-order.ts'

type ResolvedLot = LootResolution['lots'][number]
type Award = Omit<ResolvedLot['awards'][number], 'holdingId'>

/** How one lot will be divided. */
export interface PlannedLot extends Omit<ResolvedLot, 'awards'>, RollRecord {
  awards: Award[]
  /** The units don't divide evenly, so that the dice decide who gets one more. */
  needsRolls: boolean
}

export interface ResolutionPlan {
  method: ResolutionRequest['method']
  lots: PlannedLot[]
  /** Who received the last unit in turn. */
  rotationAfter: string | null
  /** A character of the DM's receives something. */
  npc: boolean
  /** All units that go to somebody, and all rolls that are still to be made. */
  moved: number
  missing: number
}

export interface PlanOptions {
  /** Without it, lots that need rolls stay open. */
  rollOf?: RollSource | undefined
  /**
   * What each purse has received so far; it is passed on both to the rolls and to the turn order.
   */
  favour?: FavourTotals | undefined
}

/**
 * Works out who receives what: for the DM to look at, and again when it is done. Refuses with the first thing that is
 * wrong.
 */
export function planLootResolution(
  table: CampaignTable,
  { method, lots: requested }: ResolutionRequest,
  { rollOf, favour }: PlanOptions = {},
): ResolutionPlan {
  must(requested.length > 0, 'Choose at least one treasure-pool item to resolve.')
  must(requested.length <= 50, 'Resolve at most 50 items at once.')
  // Each lot is checked against the full holding on its own, so the same holding listed twice
  // could promise more units than there are.
  must(
    new Set(requested.map(({ holdingId }) => holdingId)).size === requested.length,
    'Each item can be resolved once per resolution.',
  )
  const claims = readLootClaims(table.journal.lootClaims)
  const claimants = poolClaimants(table)
  // Made once for the whole request, so the second lot continues where the first one stopped. It
  // starts from whoever was last in the recorded rotation.
  const turns = new TurnOrder(findById(table.purses, claims.rotation?.lastPurseId ?? ''), favour)

  const lots = requested.map((lot): PlannedLot => {
    const { holding, shown } = lotInPool(table, lot)
    const marks = lotClaims(table, holding.id, claims)
    // Name and value come from the version that players were told, and the quantities from the
    // holding itself. With 5 in the pool and 3 requested, 2 are kept.
    const base = {
      holdingId: holding.id,
      fundId: holding.purseId,
      name: cutText(shown.name, 200),
      poolQuantity: holding.quantity,
      quantity: lot.quantity,
      unitCopper: shown.unitCopper,
      claims: marks.map(({ purseId, choice, at, by }) => ({ purseId, choice, at, ...(by === 'dm' && { by }) })),
      kept: holding.quantity - lot.quantity,
    }
    // Handed to the rolls or the turn order to be filled in. It must be spread into the result
    // only after the awards are worked out.
    const record: RollRecord = { rolls: [], missing: [], favoured: [] }
    if (method === 'manual') {
      const awards = chosenAwards(table, lot, shown.name)
      return {
        ...base,
        ...record,
        tier: null,
        unmarked: [],
        needsRolls: false,
        awards: settled(table, awards, marks, lot),
      }
    }

    // Even an empty list of awards is refused here.
    must(!lot.awards, 'Only one-at-a-time resolutions name recipients.')
    const { tier, eligible } = firstTier(claimants, marks, shown.name)
    const unmarked = claimants.filter(({ id }) => !marks.some(({ purseId }) => purseId === id)).map(({ id }) => id)
    // Five units among three leave 2, so dice are needed; six leave 0 and nobody rolls.
    const needsRolls = method === 'random' && lot.quantity % eligible.length > 0
    const awards =
      method === 'random'
        ? evenShares(eligible, lot, record, { rollOf, favour })
        : turns.handOut(eligible, lot.quantity, shown.unitCopper, record.favoured)
    return { ...base, ...record, tier, unmarked, needsRolls, awards: settled(table, awards, marks, lot) }
  })

  const awards = lots.flatMap((lot) => lot.awards)
  return {
    method,
    lots,
    rotationAfter: method === 'round-robin' ? (turns.last?.id ?? null) : null,
    npc: awards.some(({ purseId }) => {
      const purse = findById(table.purses, purseId)
      return purse !== undefined && isNpcCharacter(table, purse)
    }),
    moved: awards.reduce((sum, { quantity }) => sum + quantity, 0),
    missing: lots.reduce((sum, { missing }) => sum + missing.length, 0),
  }
}

function lotInPool(table: CampaignTable, { holdingId, quantity }: RequestedLot): { holding: Holding; shown: Holding } {
  const holding = findById(table.holdings, holdingId)
  const shown = holding && toldHolding(holding)
  if (!holding?.pool || !shown || !partyFundIds(table).has(holding.purseId))
    refuse(
      `${shown?.name ?? 'An item'} is no longer in the treasure pool. Claims changed. Nothing moved; review again.`,
    )
  // Rejects fractions and NaN as well as zero and more than the holding has.
  must(
    Number.isInteger(quantity) && quantity >= 1 && quantity <= holding.quantity,
    `Only ${holding.quantity} × ${shown.name} ${holding.quantity === 1 ? 'is' : 'are'} in the pool.`,
  )
  return { holding, shown }
}

interface Share {
  purseId: string
  quantity: number
}

/** Whom the DM chose. */
function chosenAwards(table: CampaignTable, { quantity, awards = [] }: RequestedLot, name: string): Share[] {
  must(awards.length > 0, `Choose who receives ${name}.`)
  for (const award of awards) {
    // Recipients are checked as the DM's choice, not as claimants, so they need no mark on the
    // lot.
    const problem = splitRecipientProblem(table, findById(table.purses, award.purseId), 'dm')
    if (problem) refuse(problem.replace('Review the split again.', 'Review the pool again.'))
    must(Number.isInteger(award.quantity) && award.quantity >= 1, 'Give each recipient a whole number of items.')
  }
  // Together with the sum below, this makes the list cover the requested quantity exactly, with
  // one entry per purse.
  must(new Set(awards.map(({ purseId }) => purseId)).size === awards.length, 'List each recipient once per item.')
  must(sumOf(awards) === quantity, `${name}: the recipients' items must add up to ${quantity}.`)
  return [...awards]
}

/** Whoever needs an item comes before whoever would only take it. */
function firstTier(claimants: readonly Purse[], marks: readonly PoolClaim[], name: string) {
  // Greed is looked at only when no claimant marked need: one need and three greed leave a single
  // eligible character. A pass never makes anybody eligible. The refusal also means that the
  // callers below can divide by the number of eligible characters.
  for (const tier of ['need', 'greed'] as const) {
    const eligible = claimants.filter(({ id }) =>
      marks.some(({ purseId, choice }) => purseId === id && choice === tier),
    )
    if (eligible.length > 0) return { tier, eligible }
  }
  return refuse(`No claims on ${name}: resolve it yourself or keep it in the pool.`)
}

/** The same for everybody, and what remains to those who roll highest; nobody gets anything before all have rolled. */
function evenShares(
  eligible: readonly Purse[],
  { holdingId, quantity }: RequestedLot,
  record: RollRecord,
  { rollOf, favour }: PlanOptions,
): Share[] {
  const ids = eligible.map(({ id }) => id)
  const share = Math.floor(quantity / ids.length)
  const remainder = quantity % ids.length
  // Without a roll source the whole lot stays open, even the shares that are already certain.
  if (remainder > 0 && !rollOf) return []
  const winners = remainder > 0 && rollOf ? rollForRemainder(ids, remainder, { holdingId, rollOf, record, favour }) : []
  if (!winners) return []
  // Seven units among three: everybody gets 2 and the one winner 3. With two units among three the
  // share is 0, and the loser's empty entry is removed later.
  return ids.map((purseId) => ({ purseId, quantity: share + (winners.includes(purseId) ? 1 : 0) }))
}

/** The awards as they are recorded, each with the claim that it meets. */
function settled(
  { purses }: CampaignTable,
  shares: readonly Share[],
  marks: readonly PoolClaim[],
  { quantity }: RequestedLot,
): Award[] {
  const given = shares.filter((share) => share.quantity > 0)
  // No awards at all is allowed, because a lot that waits for rolls has none. Otherwise every
  // requested unit must be given out.
  must(given.length === 0 || sumOf(given) === quantity, 'The resolution does not add up. Nothing moved.')
  const awards = given.map((share): Award => {
    const choice = marks.find(({ purseId }) => purseId === share.purseId)?.choice
    // A recipient who passed or marked nothing can only have been picked by the DM, so the award
    // is recorded as such.
    return { purseId: share.purseId, quantity: share.quantity, choice: !choice || choice === 'pass' ? 'dm' : choice }
  })
  // A purse that cannot be found still gets an id and a name, so that sorting works.
  const recipient = ({ purseId: id }: Award) => findById(purses, id) ?? { id, name: '' }
  return awards.toSorted((a, b) => compareClaimants(recipient(a), recipient(b)))
}

function sumOf(shares: readonly Share[]): number {
  return shares.reduce((sum, { quantity }) => sum + quantity, 0)
}

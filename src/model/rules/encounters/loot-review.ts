/*
 * Works out what an encounter's loot is worth, who gets it and how the review words that. Coins
 * take one of two routes: a split, planned by encounterSplitPlan and turned into amounts per purse
 * by coinShares, or the whole sum to a single purse. previewLootRecipients matches such amounts
 * and the items to purses, and recipientSummary condenses its result into one line. Changes to an
 * encounter or its loot come back as new objects; the given ones are not modified.
 */
import { findById } from '../../base/index-of-id.ts'
import { addCoins, type Coins, coinsToCopper, copperToCoins } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { attempt } from '../../base/refusal.ts'
import { joinNames } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { EncounterLoot } from '../../records/encounters/encounter-loot.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import { sumNamed } from '../items/names-money.ts'
import { planCoinSplit, type SplitPlan, usualRecipients } from '../splits/plan-coin-split.ts'
import { encounterSplitInput } from '../splits/split-encounter-coins.ts'

/** What a typed value comes to. */
export function lootValueEcho(unitCopper: number, quantity: number): string {
  const unit = `= ${formatCopper(unitCopper)}`
  return quantity > 1 ? `${unit} each · ${formatCopper(unitCopper * quantity)}` : unit
}

export function lootTotalCopper(loot: readonly Pick<EncounterLoot, 'quantity' | 'unitCopper'>[]): number {
  return loot.reduce((sum, { quantity, unitCopper }) => sum + quantity * unitCopper, 0)
}

/** Counts a line that was money all along among the coins. */
export function lootAsCoins(encounter: Encounter, lootId: string): Encounter {
  const line = findById(encounter.loot, lootId)
  // An unknown id gives back the very same encounter, so repeating the call for a line already
  // counted adds nothing.
  if (!line) return encounter
  // An entered unit value wins, and the name is read for a sum only when that value is 0. Either
  // is taken per piece: 3 pieces at 250 copper add 750.
  const found = copperToCoins((line.unitCopper || (sumNamed(line.name) ?? 0)) * line.quantity)
  return {
    ...encounter,
    loot: encounter.loot.filter((other) => other !== line),
    coins: addCoins(encounter.coins, found),
  }
}

/** Gives the lines with these ids to somebody, or into the treasure pool. */
export function reassignLoot(
  loot: readonly EncounterLoot[],
  ids: ReadonlySet<string>,
  target: { purseId: string } | { pool: true },
): EncounterLoot[] {
  return loot.map((line) => {
    if (!ids.has(line.id)) return line
    // The pool mark is taken out and the purse cleared before the target is spread, so a line ends
    // up with a purse or in the pool, not both.
    const { pool: _, ...rest } = line
    return { ...rest, purseId: '', ...target }
  })
}

/** How an encounter's coins are split, or the sentence that refuses it; undefined while there is nothing to split. */
export function encounterSplitPlan(
  table: CampaignTable,
  { coins, coinSplit }: Pick<Encounter, 'coins' | 'coinSplit'>,
): SplitPlan | string | undefined {
  const copper = coinsToCopper(coins)
  // Callers have three results to tell apart: undefined, a refusal as a string, and a plan.
  if (!coinSplit || copper === 0) return undefined
  return attempt(() => planCoinSplit(table, encounterSplitInput(table, coinSplit, copper), { actor: 'dm' }))
}

/** Whom a split leaves out, such as those who joined the party after it was prepared; empty for nobody. */
export function leftOutOfSplit(table: CampaignTable, { purseIds }: NonNullable<Encounter['coinSplit']>): string {
  const others = usualRecipients(table, 'dm').filter((id) => !purseIds.includes(id))
  // An id without a purse in the table yields an empty array, which flatMap drops, so the verb
  // agrees with the names actually shown.
  const names = others.flatMap((id) => findById(table.purses, id)?.name ?? [])
  return names.length > 0 ? `${joinNames(names)} ${names.length === 1 ? 'gets' : 'get'} no coins.` : ''
}

/** What each purse receives of a split, the leftover included. */
export function coinShares({ shares, remainder, remainderTo }: SplitPlan): Map<string, Coins> {
  const sums = new Map(shares.map(({ purseId, copper }) => [purseId, copper]))
  // Shares of 3, 3 and 3 copper with 1 left over for the second become 3, 4 and 3. A recipient
  // without a share starts from 0 and is added to the map. When remainderTo is null, the leftover
  // appears in nobody's sum.
  if (remainderTo !== null) sums.set(remainderTo, (sums.get(remainderTo) ?? 0) + remainder)
  // Sums of 0 are dropped, so being in the map means receiving something; the preview relies on
  // this to list only real recipients.
  return new Map([...sums].filter(([, copper]) => copper > 0).map(([id, copper]) => [id, copperToCoins(copper)]))
}

export interface LootRecipients<P> {
  /** Only those who receive something. */
  recipients: { purse: P; coins: Coins | null; items: EncounterLoot[] }[]
  /** Whose recipient isn't there. */
  unresolved: EncounterLoot[]
  /**
   * True when there are coins but no purse to take them.
   */
  unresolvedCoins: boolean
  pool?: { fund: P | null; items: EncounterLoot[] }
}

/** Who receives what, as the DM reviews it. */
export function previewLootRecipients<P extends Pick<Purse, 'id' | 'name'>>(
  { coins, coinPurseId, coinSplit, loot }: Pick<Encounter, 'coins' | 'coinPurseId' | 'coinSplit' | 'loot'>,
  purses: readonly P[],
  shares: ReadonlyMap<string, Coins> | undefined,
  fund: P | null,
): LootRecipients<P> {
  const hasCoins = coinsToCopper(coins) > 0
  // A split without shares pays nobody, which later marks the coins as unresolved. Without a split
  // the whole sum is entered under coinPurseId, even if no such purse exists; isThere catches that
  // case below.
  const paid = coinSplit ? (shares ?? new Map<string, Coins>()) : new Map(hasCoins ? [[coinPurseId, coins]] : [])
  // The pool mark takes precedence: a pooled line counts neither for a purse nor as unresolved,
  // whatever its purseId says.
  const pooled = loot.filter(({ pool }) => pool)
  const given = loot.filter(({ pool }) => !pool)
  const isThere = (id: string) => purses.some((purse) => purse.id === id)
  return {
    recipients: purses
      .map((purse) => ({
        purse,
        coins: paid.get(purse.id) ?? null,
        items: given.filter(({ purseId }) => purseId === purse.id),
      }))
      .filter((recipient) => recipient.coins !== null || recipient.items.length > 0),
    unresolved: given.filter(({ purseId }) => !isThere(purseId)),
    unresolvedCoins: hasCoins && (coinSplit ? paid.size === 0 : !isThere(coinPurseId)),
    ...(pooled.length > 0 && { pool: { fund, items: pooled } }),
  }
}

/** "Ana, Ben · 2 to the treasure pool". */
export function recipientSummary({
  recipients,
  pool,
  unresolved,
  unresolvedCoins,
}: LootRecipients<Pick<Purse, 'name'>>): string {
  const names = recipients.map(({ purse }) => purse.name)
  // Up to three names are listed in full. From four on, two are shown and the rest counted, so the
  // count is at least 2.
  const shown = names.length > 3 ? `${names.slice(0, 2).join(', ')} and ${names.length - 2} more` : names.join(', ')
  const parts = [
    shown,
    pool && `${pool.items.length} to the treasure pool`,
    unresolved.length > 0 && `${unresolved.length} unassigned`,
    unresolvedCoins && 'coins unassigned',
  ]
  // Parts that don't apply are an empty string, undefined or false, and the filter drops them
  // before joining.
  return parts.filter(Boolean).join(' · ') || 'Nothing to transfer'
}

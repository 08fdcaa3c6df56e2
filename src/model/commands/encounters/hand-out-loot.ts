/*
 * Turns an encounter's coins and loot into draft records and returns the receipt for them. Coins
 * go first, either split by `coinSplit` or put into one purse; then comes what goes to the pool,
 * then the remaining items, and last the news of what each purse got. The steps share the draft
 * and the command's id, which is both the receipt id and the base for the item ids. A missing
 * recipient or too large a balance ends the award with a refusal.
 */
import { derivedId } from '../../base/derived-id.ts'
import { addCoins, coinNames, coinsToCopper } from '../../base/money/coins.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { piecesText } from '../../base/text.ts'
import type { EncounterLoot } from '../../records/encounters/encounter-loot.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import type { EncounterAward } from '../../records/encounters/kept-encounter.ts'
import type { Holding } from '../../records/items/holding.ts'
import { lootTableNote } from '../../rules/encounters/change-encounter.ts'
import { toldHolding, toldValue } from '../../rules/items/told-holding.ts'
import { splitEncounterCoins } from '../../rules/splits/split-encounter-coins.ts'
import { encounterLootToPool, lootAsItem } from '../../rules/treasure/encounter-pool.ts'
import type { CommandContext } from '../command-context.ts'
import { tellOfMoves } from '../write-news.ts'

const noRecipient = 'Choose an existing recipient for every item and coin award.'

/** Gives an encounter's coins and items to whom the DM chose; the receipt is named by the command. */
export function handOutLoot(context: CommandContext, encounterId: string, given: Encounter): EncounterAward {
  // Pool entries and holdings are both made from `encounter.loot`, so the notes are cut here,
  // once, on a copy; `given` itself stays as it was.
  const encounter = { ...given, loot: given.loot.map((line) => ({ ...line, notes: notesForPlayers(line, given) })) }
  const { run, now: at } = context
  const receiptId = run.command.id
  const receipt = {
    receiptId,
    at,
    ...handOutCoins(context, encounter),
    ...fillPool(context, encounterId, encounter),
  }
  // As an argument, `handOutItems` runs before the news is written, and its map tells
  // `tellOfMoves` what to say.
  tellOfMoves(context, encounter.name, handOutItems(context, encounter))
  return receipt
}

function handOutCoins(context: CommandContext, { name, coins, coinPurseId, coinSplit }: Encounter) {
  const { before, draft, now: at, run } = context
  const receiptId = run.command.id
  const copper = coinsToCopper(coins)
  // Without coins no purse is looked up, so an award of items alone needs no `coinPurseId`.
  if (copper === 0) return {}
  if (coinSplit)
    return splitEncounterCoins(before, draft, coinSplit, copper, { receiptId, at, encounterName: name }).receipt
  const purse = context.find('purses', coinPurseId) ?? refuse(noRecipient)
  const held = addCoins(purse.coins, coins)
  // Both the copper total and the count of each coin must be exact: counts that are safe one by
  // one can still be worth more than 2^53 − 1 copper together. The check comes before the purse is
  // written.
  const isExact = [coinsToCopper(held), ...coinNames.map((coin) => held[coin])].every(Number.isSafeInteger)
  must(isExact, 'Award exceeds the supported coin balance.')
  purse.coins = held
  context.writeLedgerLine(
    {
      purseId: coinPurseId,
      summary: `Encounter loot: ${name}`,
      copper,
      transactionType: 'adjustment',
      award: { receiptId, role: 'coins' },
    },
    '-coins',
  )
  return {}
}

function fillPool({ before, draft, now: at, run }: CommandContext, encounterId: string, encounter: Encounter) {
  const { loot, name: encounterName, poolFundId: fundId } = encounter
  const award = { fundId, receiptId: run.command.id, encounterId, encounterName, at }
  const pooled = encounterLootToPool(before, loot, award)
  if (!pooled) return {}
  draft.holdings.push(...pooled.holdings)
  draft.ledger.push(...pooled.ledger)
  draft.journal.events.push(...pooled.events)
  draft.notes.push(pooled.note)
  return { poolFundId: pooled.fundId }
}

/** Tells what each purse got. */
function handOutItems(context: CommandContext, { name: encounterName, loot }: Encounter): Map<string, string[]> {
  const receiptId = context.run.command.id
  const goods = new Map<string, string[]>()
  // The index counts pooled lines too: with a pooled line first and a sword second, the sword gets
  // `-item-1`. Its holding and its ledger line share that suffix.
  for (const [index, line] of loot.entries()) {
    const { purseId, pool, quantity } = line
    if (pool) continue
    must(context.find('purses', purseId), noRecipient)
    const suffix = `-item-${index}`
    const id = derivedId(receiptId, suffix)
    const holding: Holding = { id, purseId, ...lootAsItem(line) }
    const value = toldValue(holding)
    const known = { quantity, ...(value !== undefined && { unitCopper: value }), holdingId: id }
    const told = toldHolding(holding).name
    goods.set(purseId, [...(goods.get(purseId) ?? []), piecesText(quantity, told)])
    context.draft.holdings.push(holding)
    context.writeLedgerLine(
      {
        purseId,
        summary: `Encounter loot: ${quantity} × ${told} (${encounterName})`,
        copper: 0,
        transactionType: 'adjustment',
        award: { receiptId, role: 'item', ...known },
      },
      suffix,
    )
  }
  return goods
}

/** What the DM called the table that a thing was rolled on is nobody else's business. */
function notesForPlayers({ notes, sourceTableId }: EncounterLoot, { tables }: Encounter): string {
  const table = findById(tables, sourceTableId)
  const origin = table && lootTableNote(table)
  // Cuts the origin just where it ends the notes. An empty origin must not reach `slice`, as
  // `slice(0, -0)` gives an empty string and would wipe the notes.
  return origin && notes.endsWith(origin) ? notes.slice(0, -origin.length).trim() : notes
}

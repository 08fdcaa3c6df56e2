/*
 * Makes the ledger lines of an encounter's award, one kind for coins and one for items. Their ids
 * derive from the receipt, so the same award gives the same ids again. Only the coins line carries
 * copper; what an item is worth stands in its award part, where it changes no balance.
 */
import { derivedId } from '../../base/derived-id.ts'
import { maxCopper } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

/** Something that an encounter leaves behind. */
type LootLine = Pick<Holding, 'name' | 'quantity' | 'unitCopper' | 'unidentified'>

/** Books the coins of an encounter to the purse that takes them. */
export function encounterCoinsLine(
  receiptId: string,
  at: number,
  purseId: string,
  encounterName: string,
  copper: number,
): LedgerLine {
  // Beyond the safe integers, sums of copper would no longer be exact.
  must(Number.isSafeInteger(copper) && copper >= 1, 'Award exceeds the supported coin balance.')
  return {
    id: derivedId(receiptId, '-coins'),
    at,
    purseId,
    shopId: null,
    summary: `Encounter loot: ${encounterName}`,
    copper,
    transactionType: 'adjustment',
    award: { receiptId, role: 'coins' },
  }
}

/** Tells of an item that an encounter brought, as players know it; it moves no money. */
export function encounterItemLine(
  receiptId: string,
  index: number,
  at: number,
  purseId: string,
  loot: LootLine,
  encounterName: string,
  holdingId?: string,
): LedgerLine {
  const { quantity, unidentified } = loot
  must(
    Number.isInteger(quantity) && quantity >= 1 && quantity <= 100_000,
    'Each awarded item needs a whole quantity of at least 1.',
  )
  // This checks the true value, also where players are told another one.
  must(
    Number.isInteger(loot.unitCopper) && loot.unitCopper >= 0 && loot.unitCopper <= maxCopper,
    'Each awarded item needs a whole copper value.',
  )
  // Name and value change together: an unidentified item shows the value players were told, or
  // none at all, but not its true one.
  const { name } = unidentified ?? loot
  const unitCopper = unidentified ? unidentified.value : loot.unitCopper
  return {
    id: derivedId(receiptId, `-item-${index}`),
    at,
    purseId,
    shopId: null,
    summary: `Encounter loot: ${quantity} × ${name} (${encounterName})`,
    copper: 0,
    transactionType: 'adjustment',
    award: {
      receiptId,
      role: 'item',
      quantity,
      ...(unitCopper !== undefined && { unitCopper }),
      ...(holdingId !== undefined && { holdingId }),
    },
  }
}

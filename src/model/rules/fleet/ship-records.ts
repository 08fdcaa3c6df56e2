/*
 * Finds the holding behind a ship or shipyard, and the stored places of those aboard.
 */
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { storedPlacement } from '../party/character-placement.ts'

export const notOneProperty = 'Choose an existing single ship/property holding.'

/** The property that a ship or a shipyard is: there is one of each. */
export function shipHolding({ holdings }: Pick<CampaignTable, 'holdings'>, propertyId: string): Holding {
  // An unknown id, another kind of holding and a stack of two are refused with the same sentence,
  // so callers need no check of their own.
  const holding = findById(holdings, propertyId)
  return holding && isSingleProperty(holding) ? holding : refuse(notOneProperty)
}

export function isSingleProperty({ kind, quantity }: Pick<Holding, 'kind' | 'quantity'>): boolean {
  return kind === 'property' && quantity === 1
}

/** The places of those aboard a ship. */
export function aboardPositions(table: CampaignTable, propertyId: string): CharacterPosition[] {
  // Whoever is aboard without a stored placement adds nothing, so the list may be shorter than the
  // number of people aboard.
  return readFleet(table.journal.fleet).aboard.flatMap((entry) =>
    entry.propertyId === propertyId ? (storedPlacement(table, entry.purseId) ?? []) : [],
  )
}

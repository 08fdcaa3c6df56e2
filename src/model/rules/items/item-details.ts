/*
 * Copies, checks and labels the charges, attunement and cover of an item. `itemDetails` takes them
 * from one record for another, and `itemDetailsError` tells whether a thing of a given kind may
 * have them. The checks return the first fault as text, or undefined, and leave the refusal to the
 * caller.
 */
import type { Holding } from '../../records/items/holding.ts'
import { type ItemUses, itemUsesSchema } from '../../records/items/item-uses.ts'
import {
  attunementText,
  type UnidentifiedCover,
  unidentifiedCoverSchema,
} from '../../records/items/unidentified-cover.ts'

/** What makes an item magical, as it passes from one record to a new one. */
export interface ItemDetails {
  uses?: ItemUses
  requiresAttunement?: string
  unidentified?: UnidentifiedCover
}

const usesMessage = 'Uses must be whole numbers from 0 to 1000, with uses left no more than the maximum.'

export function itemDetails({
  uses,
  requiresAttunement,
  unidentified,
}: Partial<Pick<Holding, keyof ItemDetails>>): ItemDetails {
  const { ids: _, ...cover } = unidentified ?? { name: '' }
  return {
    ...(uses && { uses: { ...uses } }),
    ...(requiresAttunement !== undefined && { requiresAttunement }),
    ...(unidentified && { unidentified: cover }),
  }
}

function hasItemDetails(value: object): boolean {
  const details: ItemDetails = value
  return details.uses !== undefined || details.requiresAttunement !== undefined || details.unidentified !== undefined
}

/** What is wrong with the details of something of this kind, or nothing. */
export function itemDetailsError(kind: string, details: ItemDetails): string | undefined {
  // A thing of another kind passes as long as all three details are undefined.
  if (!hasItemDetails(details)) return undefined
  if (kind !== 'item') return 'Only items can have charges, attunement or an unidentified record.'
  const { uses, requiresAttunement, unidentified } = details
  if (uses !== undefined && !itemUsesSchema.safeParse(uses).success) return usesMessage
  if (requiresAttunement !== undefined && !attunementText.safeParse(requiresAttunement).success)
    return 'Attunement text must be 1 to 200 characters.'
  if (unidentified !== undefined && !unidentifiedCoverSchema.safeParse(unidentified).success)
    return 'Enter the name players see (1 to 160 characters) for an unidentified item.'
  return undefined
}

/**
 * Gives an empty string for no details. Spent charges still show, as "0/3 uses", because the test
 * is for the object and not for its count.
 */
export function itemDetailsLabel({ uses, requiresAttunement, unidentified }: ItemDetails): string {
  return [
    uses && `${uses.current}/${uses.max} uses`,
    requiresAttunement && 'requires attunement',
    unidentified && 'unidentified',
  ]
    .filter(Boolean)
    .join(' · ')
}

/** What is wrong with a holding's charges, or nothing. */
export function usesError(holding: Pick<Holding, 'kind' | 'uses'>): string | undefined {
  if (holding.uses === undefined) return undefined
  if (holding.kind !== 'item') return 'Only items can track uses.'
  return itemUsesSchema.safeParse(holding.uses).success ? undefined : usesMessage
}

export function usesLabel({ current, max }: ItemUses): string {
  // With nothing left of 3, this reads "0/3 uses · used up".
  return current > 0 ? `${current}/${max} uses` : `0/${max} uses · used up`
}

/*
 * Reads and checks what purses and holdings say about attunement. The error functions return a
 * message or undefined and change nothing, so what a fault leads to is up to their caller.
 * `attunedCount` and `attunementLimitOf` give the two sides of the limit apart; neither check here
 * compares them.
 */
import { cutText } from '../../base/text.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import { attunementText } from '../../records/items/unidentified-cover.ts'
import { toldAttunement } from './told-holding.ts'

/** How many items a character attunes to unless the DM says otherwise. It is never stored. */
export const defaultAttunementLimit = 3
export const maxAttunementLimit = 10

export function attunementLimitOf(purse: Pick<Purse, 'attunementLimit'> | undefined): number {
  // A stored limit of 0 stands: only a missing purse or limit falls back to 3.
  return purse?.attunementLimit ?? defaultAttunementLimit
}

export function attunedCount(holdings: readonly Pick<Holding, 'purseId' | 'attuned'>[], purseId: string): number {
  return holdings.reduce((count, holding) => count + (holding.attuned && holding.purseId === purseId ? 1 : 0), 0)
}

/** The attunement that an item's notes ask for: their first line that begins "Requires attunement". */
export function attunementFromNotes(notes: string): { requiresAttunement?: string } {
  // The trim here serves the test alone, so an indented line is found too and needs its own trim
  // below.
  const line = notes.split(/\r?\n/).find((text) => /^requires attunement\b/i.test(text.trim()))
  return line ? { requiresAttunement: cutText(line.trim(), 200) } : {}
}

/** What is wrong with a holding's attunement, or nothing. */
export function attunementError(
  holding: Pick<Holding, 'kind' | 'unidentified' | 'requiresAttunement' | 'attuned'>,
): string | undefined {
  const { requiresAttunement, attuned } = holding
  if (requiresAttunement !== undefined) {
    if (holding.kind !== 'item') return 'Only items can require attunement.'
    if (!attunementText.safeParse(requiresAttunement).success) return 'Attunement text must be 1 to 200 characters.'
  }
  // An item that isn't attuned leaves the field out: `false` is refused like `true` on an item
  // without a told attunement.
  if (attuned !== undefined && (attuned !== true || !toldAttunement(holding)))
    return 'Only an item that requires attunement can be attuned.'
  return undefined
}

export function attunementLimitError(purse: Pick<Purse, 'kind' | 'attunementLimit'>): string | undefined {
  const { attunementLimit: limit } = purse
  // No stored limit is right for a purse of whatever kind.
  if (limit === undefined) return undefined
  if (purse.kind !== 'character') return 'Only characters have an attunement limit.'
  if (Number.isInteger(limit) && limit >= 0 && limit <= maxAttunementLimit) return undefined
  return 'The attunement limit must be a whole number from 0 to 10.'
}

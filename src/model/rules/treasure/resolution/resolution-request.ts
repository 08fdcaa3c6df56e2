import { canonicalJson } from '../../../base/canonical-json.ts'
import { findById } from '../../../base/index-of-id.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import { readLootClaims } from '../../../records/treasure/loot-claims.ts'
import type { LootFavour } from '../../../records/treasure/loot-favour.ts'
import type { LootResolution } from '../../../records/treasure/loot-resolution.ts'
import type { FavourTotals } from '../favour-totals.ts'
import { lootHash } from '../loot-hash.ts'
import { lotClaims, poolClaimants } from '../pool-lots.ts'

export type LootMethod = LootResolution['method']

/** What is to be handed out, and how. */
export interface ResolutionRequest {
  method: LootMethod
  lots: readonly RequestedLot[]
}

export interface RequestedLot {
  holdingId: string
  quantity: number
  /** Who gets how many, where the DM chooses. */
  awards?: readonly { purseId: string; quantity: number }[] | undefined
}

/**
 * A fingerprint of all that decides an outcome. The DM confirms what was shown: when anything of it has changed since,
 * nothing moves.
 */
export function resolutionExpect(
  table: CampaignTable,
  { method, lots }: ResolutionRequest,
  favour?: { basis: LootFavour['basis']; totals: FavourTotals },
): string {
  const claims = readLootClaims(table.journal.lootClaims)
  const claimants = poolClaimants(table)
  return lootHash(
    canonicalJson({
      ...(favour && { favour: [favour.basis, claimants.map(({ id }) => [id, favour.totals.get(id) ?? 0])] }),
      method,
      party: claimants.map(({ id, name }) => [id, name]),
      rotation: method === 'round-robin' ? (claims.rotation?.lastPurseId ?? null) : null,
      lots: lots.map(({ holdingId, quantity }) => {
        const holding = findById(table.holdings, holdingId)
        return [
          holdingId,
          quantity,
          holding
            ? [holding.purseId, holding.name, holding.quantity, holding.unitCopper, holding.pool !== undefined]
            : null,
          lotClaims(table, holdingId, claims).map(({ purseId, choice }) => [purseId, choice]),
        ]
      }),
    }),
  )
}

/*
 * Decides what a player reads of the party's treasure pool, both the open claims and the events in
 * its history. Both rest on knownClaimants, and what concerns other characters is left out.
 * shownPoolEvent gives a function to run over events; it answers undefined for one without pool
 * fields, so tellsOfPool is needed to tell such an event from a hidden one.
 */
import { findById } from '../../base/index-of-id.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { readLootClaims } from '../../records/treasure/loot-claims.ts'
import type { LootFavour } from '../../records/treasure/loot-favour.ts'
import type { LootResolution } from '../../records/treasure/loot-resolution.ts'
import { lootHash } from '../../rules/treasure/loot-hash.ts'
import { shownHoldings } from '../goods/holdings.ts'
import { ownPurses } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { fellows } from './fairness.ts'

/** Whose claims and awards the viewer may know: its own, and those of the party that it travels with. */
const knownClaimants = viewPart(
  (viewing) => [ownPurses(viewing), fellows(viewing)],
  (own, party): ReadonlySet<string> => new Set([...own, ...party.map(({ id }) => id)]),
)

export const shownLootClaims = viewPart(
  (viewing) => [
    viewing.table.journal.lootClaims,
    ownPurses(viewing),
    knownClaimants(viewing),
    fellows(viewing),
    shownHoldings(viewing),
  ],
  (stored, own, known, party, holdings) => {
    const { claims, rotation } = readLootClaims(stored)
    const shown = claims.flatMap((claim) => {
      if (own.has(claim.purseId)) return claim
      // Another's claim needs a claimant whom the viewer may know and a lot that the viewer is
      // shown as still in the pool. The empty list makes flatMap drop it.
      if (!known.has(claim.purseId) || !findById(holdings, claim.holdingId)?.pool) return []
      // The ids of others' commands are theirs.
      return { ...claim, commandId: `claim-${lootHash(claim.commandId)}` }
    })
    // The rotation names who was last, so it is told only if that is one of the fellows.
    const isKnown = party.some(({ id }) => id === rotation?.lastPurseId)
    return { claims: shown, ...(isKnown && { rotation }) }
  },
)

/** What players read of the pool's history: nothing for an event that isn't for them, the event itself for any other. */
export const shownPoolEvent = viewPart(
  (viewing) => [ownPurses(viewing), knownClaimants(viewing), fellows(viewing)],
  (own, known, party) =>
    (event: ActivityEvent): ActivityEvent | undefined => {
      // None of the four pool fields is left in `rest`, so what is spread from it below can't
      // bring back unfiltered claims or awards.
      const { lootClaim, lootPool, lootResolution, lootFavour, ...rest } = event
      if (lootClaim) return known.has(lootClaim.purseId) ? event : undefined
      if (lootPool) return party.length > 0 || own.has(event.purseId ?? '') ? event : undefined
      const shown = lootResolution && resolutionFor(lootResolution, known)
      if (!shown) return undefined
      const { resolution, isWhole } = shown
      return {
        ...rest,
        // How many there were tells of those who aren't shown.
        ...(!isWhole && { summary: 'Treasure pool resolved' }),
        lootResolution: resolution,
        ...(lootFavour && { lootFavour: favourFor(lootFavour, resolution, known) }),
      }
    },
)

/**
 * Both named fields are taken out so that the spread can't pass them on: rotationAfter returns
 * only for a known character, npc not at all.
 */
function resolutionFor({ npc, rotationAfter = '', ...resolution }: LootResolution, known: ReadonlySet<string>) {
  const isKnown = ({ purseId }: { purseId: string }) => known.has(purseId)
  const lots = resolution.lots
    .map((lot) => ({
      ...lot,
      claims: lot.claims.filter(isKnown),
      unmarked: lot.unmarked.filter((id) => known.has(id)),
      rolls: lot.rolls.filter(isKnown),
      awards: lot.awards.filter(isKnown),
    }))
    .filter(({ awards }) => awards.length > 0)
  if (lots.length === 0) return undefined
  // This looks at the lots before filtering. If one of two awards went to an unknown character,
  // the lot stays with the other award, isWhole is false, and the event gets the neutral summary.
  const isWhole = !npc && resolution.lots.every(({ awards }) => awards.every(isKnown))
  return { resolution: { ...resolution, lots, ...(known.has(rotationAfter) && { rotationAfter }) }, isWhole }
}

function favourFor(
  { totals, lots, ...favour }: LootFavour,
  { lots: shown }: LootResolution,
  known: ReadonlySet<string>,
) {
  // `shown` has been through resolutionFor, so a favour can't name a lot that the resolution
  // leaves out.
  const isShown = ({ holdingId }: { holdingId: string }) => shown.some((lot) => lot.holdingId === holdingId)
  return {
    ...favour,
    totals: totals.filter(({ purseId }) => known.has(purseId)),
    lots: lots
      .filter(isShown)
      .map(({ holdingId, purseIds }) => ({ holdingId, purseIds: purseIds.filter((id) => known.has(id)) }))
      .filter(({ purseIds }) => purseIds.length > 0),
  }
}

export function tellsOfPool({ lootClaim, lootPool, lootResolution }: ActivityEvent): boolean {
  return (lootClaim ?? lootPool ?? lootResolution) !== undefined
}

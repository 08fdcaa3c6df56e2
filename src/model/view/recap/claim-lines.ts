/*
 * Writes one sentence for each event whose loot lots went at least in part to purses that count
 * for the reader, and nothing for other events.
 */
import type { RecapSource } from './recap-source.ts'

/** Who got what out of the treasure pool. */
export function recapClaimLines({ events, counts, nameOf }: RecapSource): string[] {
  return events.flatMap(({ lootResolution }) => {
    const awards = (lootResolution?.lots ?? []).flatMap(({ name, awards: given }) =>
      given
        .filter(({ purseId }) => counts(purseId))
        .map(({ purseId, quantity }) => `${name} × ${quantity} to ${nameOf(purseId)}`),
    )
    return awards.length > 0 ? [`Treasure pool: ${awards.join(', ')}.`] : []
  })
}

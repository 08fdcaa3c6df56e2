/*
 * Flattens the favor requests of all factions into one list, which feeds the DM's review queue and
 * lets a single request be found by its id.
 */
import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Faction } from '../../records/factions/faction.ts'
import { purseName, recordRule } from './review-rule.ts'

/** All that was asked of factions, each with its faction. One that was deleted does nobody a favor. */
const askedFavors = remembered((factions: readonly Faction[]) =>
  factions.flatMap((faction) =>
    faction.deleted
      ? []
      : (faction.favorRequests ?? []).map((request) => ({ id: request.id, status: request.status, request, faction })),
  ),
)

export const favorReview = recordRule({
  kind: 'favor',
  type: 'favors',
  // Without factions this stays undefined, as with the optional records of other rules.
  records: ({ journal }) => journal.factions && askedFavors(journal.factions),
  waits: ['pending'],
  // The row nests the request beside its faction, since the wording needs both; `id` and `status`
  // are repeated at its top level for lookup and for `waits`.
  words: ({ request: { characterId, name, cost, at }, faction }, table) => ({
    who: purseName(table, characterId, 'A departed character'),
    what: `${name} from ${faction.name} · ${cost} Favor`,
    at,
  }),
  link: () => '/features/factions',
})

export function askedFavor({ journal }: CampaignTable, id: string) {
  // A request to a deleted faction isn't found, because the list leaves it out.
  return findById(askedFavors(journal.factions ?? []), id)
}

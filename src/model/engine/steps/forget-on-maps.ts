/*
 * Removes from each map what refers to a record that a command took away: tokens, placements,
 * frames, controllers of tokens and the map's own property. `goneRecords` turns the missing
 * records into text keys of kind and id, and `forgetOnMap` makes the same keys from what it finds
 * on a map. Both have to build them alike, or nothing matches.
 */
import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { recordReferenceKey } from '../../records/world/record-reference.ts'
import { goneFrom } from '../../base/gone-from.ts'

/**
 * Whoever and whatever is gone stands on no map, moves nobody there and has no view of it. Players who sell what the DM
 * pinned in secret must not learn that by a refusal.
 */
export function forgetOnMaps(after: CampaignTable, { before }: CommandRun): CampaignTable {
  if (!after.journal.world?.maps.length) return after
  const gone = goneRecords(after, before)
  if (gone.size === 0) return after
  const draft = createDraft(after) as TableDraft
  for (const map of draft.journal.world?.maps ?? []) forgetOnMap(map, gone)
  return finishDraft(draft) as CampaignTable
}

/** The references of what is gone, as keys. */
function goneRecords(after: CampaignTable, before: CampaignTable): ReadonlySet<string> {
  const [journal, earlier] = [after.journal, before.journal]
  // A holding that is gone can only be found in `before`. Those that weren't properties are left
  // out.
  const isProperty = (id: string) => findById(before.holdings, id)?.kind === 'property'
  const gone = {
    character: goneFrom(before.purses, after.purses),
    npc: goneFrom(earlier.world?.npcs, journal.world?.npcs),
    shop: goneFrom(before.shops, after.shops),
    property: [...goneFrom(before.holdings, after.holdings)].filter(isProperty),
    facility: goneFrom(earlier.fleet?.facilities, journal.fleet?.facilities),
  }
  // The kind keeps equal ids apart: a shop with the id 7 becomes `shop:7`, which doesn't touch a
  // token for `npc:7`.
  return new Set(Object.entries(gone).flatMap(([kind, ids]) => [...ids].map((id) => `${kind}:${id}`)))
}

function forgetOnMap(map: MapRecord, gone: ReadonlySet<string>): void {
  const { tokens, connected, tabletop, propertyId } = map
  const isGoneCharacter = (purseId: string) => gone.has(`character:${purseId}`)
  // No key starts with `ship`, so a ship's token is looked for among the properties.
  dropFrom(tokens, ({ kind, entityId }) => gone.has(`${kind === 'ship' ? 'property' : kind}:${entityId}`))
  dropFrom(connected?.placements, ({ record }) => gone.has(recordReferenceKey(record)))
  // An audience of `purse:7` is looked up as `character:7`.
  dropFrom(tabletop?.frames, ({ audience }) => isGoneCharacter(audience.replace(/^purse:/, '')))
  // `tokens` was shortened in place above, so only tokens that stay are gone through here.
  for (const { controllerPurseIds } of tokens?.filter((token) => token.controllerPurseIds?.some(isGoneCharacter)) ?? [])
    dropFrom(controllerPurseIds, isGoneCharacter)
  if (propertyId !== undefined && gone.has(`property:${propertyId}`)) delete map.propertyId
}

/**
 * Changes the list in place, so variables that already hold it see the result. The entries to keep
 * are worked out before `splice` empties it, and a list with nothing to drop isn't touched.
 */
function dropFrom<T>(list: T[] | undefined, isGone: (entry: T) => boolean): void {
  if (list?.some(isGone)) list.splice(0, list.length, ...list.filter((entry) => !isGone(entry)))
}

import { canonicalJson } from '../../base/canonical-json.ts'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { characterEyes } from '../../rules/maps/sight.ts'

/**
 * Where players see with their characters' eyes, the pictures of what they see are old as soon as somebody sees from
 * elsewhere, further or no more. Nothing else that moves makes them wait for new ones.
 */
export function followEyes(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const [maps, mapsBefore] = [after.journal.world?.maps, before.journal.world?.maps]
  if (!maps?.some(isSeenByEyes) || !mapsBefore) return after
  const isSameParty = areSamePeople(after, before)
  if (isSameParty && maps === mapsBefore) return after

  const seenAnew = maps.flatMap((map, place) => {
    const was = isSeenByEyes(map) ? findById(mapsBefore, map.id) : undefined
    // Whatever else changes what players see has raised the revision itself.
    if (!was || was.tabletop?.revision !== map.tabletop?.revision || (isSameParty && was === map)) return []
    return eyesOn(after, map) === eyesOn(before, was) ? [] : place
  })
  if (seenAnew.length === 0) return after
  const draft = createDraft(after) as TableDraft
  for (const place of seenAnew) {
    const settings = draft.journal.world?.maps[place]?.tabletop
    if (settings) settings.revision += 1
  }
  return finishDraft(draft) as CampaignTable
}

const isSeenByEyes = ({ tabletop }: MapRecord) => tabletop !== undefined && tabletop.vision !== 'off'

/** Whether nobody came, went, was hidden or shown. Purses change with every purchase, and that isn't asked. */
function areSamePeople({ purses, journal }: CampaignTable, before: CampaignTable): boolean {
  const [world, worldBefore] = [journal.world, before.journal.world]
  const { added, removed } = listChange(before.purses, purses)
  return (
    world?.characterPositions === worldBefore?.characterPositions &&
    world?.npcs === worldBefore?.npcs &&
    added.length === removed.length &&
    removed.every(({ id, kind }) => findById(added, id)?.kind === kind)
  )
}

/** The eyes on a map as one text, in no order of their tokens; whose they are matters where each player has own ones. */
function eyesOn(table: CampaignTable, map: MapRecord): string {
  const isShared = map.tabletop?.vision === 'party'
  const eyes = characterEyes(table, map).map(({ purseId, ...eye }) => canonicalJson(isShared ? eye : [purseId, eye]))
  return eyes.sort().join()
}

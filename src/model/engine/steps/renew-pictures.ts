import { canonicalJson } from '../../base/canonical-json.ts'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { sameParts } from '../../base/same-parts.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { isFogHiding } from '../../rules/maps/fog.ts'
import { seesOther } from '../../rules/maps/other-sight.ts'
import { characterEyes } from '../../rules/maps/sight.ts'

/**
 * Players' pictures of a map are drawn anew as soon as something is another than before that they are drawn from, such as
 * where somebody stands. The revision that players know rises only where they see something else: else it would tell them of
 * what the DM does unseen, and make them wait for the same picture.
 */
export function renewPictures(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const [maps, mapsBefore] = [after.journal.world?.maps, before.journal.world?.maps]
  if (!maps || !mapsBefore) return after
  const isSameParty = areSamePeople(after, before)
  if (isSameParty && maps === mapsBefore) return after

  const news = maps.flatMap((map, place) => {
    const was = map.tabletop && findById(mapsBefore, map.id)
    if (!was || (isSameParty && was === map)) return []
    const { revision, drawing = 0 } = mapTabletopSettings(was)
    const isSame = sameParts(pictured(after, map), pictured(before, was))
    const isOther = !isSame && seesOther({ table: before, map: was }, { table: after, map })
    const counts = { drawing: isSame ? drawing : drawing + 1, revision: isOther ? revision + 1 : revision }
    const { revision: told, drawing: drawn = 0 } = mapTabletopSettings(map)
    return told === counts.revision && drawn === counts.drawing ? [] : { place, counts }
  })
  if (news.length === 0) return after
  const draft = createDraft(after) as TableDraft
  for (const { place, counts } of news) {
    const settings = draft.journal.world?.maps[place]?.tabletop
    if (settings) Object.assign(settings, counts)
  }
  return finishDraft(draft) as CampaignTable
}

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

/** All that players' pictures of a map are drawn from. */
function pictured(table: CampaignTable, map: MapRecord): readonly unknown[] {
  const { media, fog, vision, ambientLight, walls, lights } = mapTabletopSettings(map)
  const picture = [map.image, media?.sha256, isFogHiding(fog) && fog, vision]
  if (vision === 'off') return picture
  const closed = walls.flatMap(({ a, b, open, blocksSight }) => (blocksSight && !open ? [[a, b]] : []))
  const shining = ambientLight || lights.flatMap(({ at, radiusFeet, visible }) => (visible ? [[at, radiusFeet]] : []))
  return [...picture, map.grid, closed, shining, eyesOn(table, map)]
}

/** The eyes on a map as one text, in no order of their tokens; whose they are matters where each player has own ones. */
function eyesOn(table: CampaignTable, map: MapRecord): string {
  const isShared = map.tabletop?.vision === 'party'
  const eyes = characterEyes(table, map).map(({ purseId, ...eye }) => canonicalJson(isShared ? eye : [purseId, eye]))
  return eyes.sort().join()
}

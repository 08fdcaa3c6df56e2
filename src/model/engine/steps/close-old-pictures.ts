import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { coversMore } from '../../rules/maps/other-sight.ts'

/**
 * Players go on seeing the last picture of a map until the DM's device has drawn the next one. Where something was covered
 * they mustn't, however long that takes.
 */
export function closeOldPictures(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const [maps, mapsBefore] = [after.journal.world?.maps, before.journal.world?.maps]
  if (!maps || !mapsBefore || maps === mapsBefore) return after
  const news = maps.flatMap((map, place) => {
    const was = findById(mapsBefore, map.id)
    const [settings, earlier] = [map.tabletop, was?.tabletop]
    if (!was || !settings || settings.revision === earlier?.revision) return []
    const { revision = 0, coveredRevision = revision } = earlier ?? {}
    const now = coversMore({ table: before, map: was }, { map }) ? settings.revision : coveredRevision
    return now === settings.coveredRevision ? [] : { place, now }
  })
  if (news.length === 0) return after
  const draft = createDraft(after) as TableDraft
  for (const { place, now } of news) {
    const settings = draft.journal.world?.maps[place]?.tabletop
    if (settings) settings.coveredRevision = now
  }
  return finishDraft(draft) as CampaignTable
}

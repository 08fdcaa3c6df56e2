import { breathe } from '#contract/breathe.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { mediaInText, mediaOfMap } from '#model/records/world/map-media.ts'
import { isDeferredReport } from '#model/rules/journal/deferred-report.ts'
import { readCampaign } from '../db/change-table.ts'
import { wholeReport } from '../db/report-snapshots.ts'
import { draftTexts } from '../device/kept-drafts.ts'
import { forgetUnnamed, keptMapAssets } from './kept-map-assets.ts'

const archived = remembered(async (report: CampaignReport) => {
  const { snapshot } = await wholeReport(report)
  return new Set(mediaInText(snapshot).map(({ id }) => id))
})

/** Drops the files of maps, and the pictures of what players saw, that no map, no draft and no ended session has named for long. */
export async function dropUnnamedMedia(now = Date.now()): Promise<void> {
  const unnamed = await keptMapAssets()
  const { world, reports = [] } = (await readCampaign()).journal
  for (const { id } of world?.maps.flatMap(mediaOfMap) ?? []) unnamed.delete(id)
  // A map that its DM began before the holidays waits for them.
  for (const { id } of draftTexts().flatMap(mediaInText)) unnamed.delete(id)
  // Each is megabytes of text, and the last evenings name nearly all that is left.
  for (const report of reports.toReversed()) {
    if (unnamed.size === 0) break
    for (const id of await archived(report)) unnamed.delete(id)
    await breathe()
  }
  // What isn't on this device may name a map's own file. What players saw, the room has as well.
  await forgetUnnamed(unnamed, now, reports.some(isDeferredReport) ? ['render'] : ['render', 'original'])
}

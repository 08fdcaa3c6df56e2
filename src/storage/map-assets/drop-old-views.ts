import { breathe } from '#contract/breathe.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { mediaInText, mediaOfMap } from '#model/records/world/map-media.ts'
import { readCampaign } from '../db/change-table.ts'
import { wholeReport } from '../db/report-snapshots.ts'
import { forgetPlayerViews, keptMapAssets } from './kept-map-assets.ts'

const archived = remembered(async (report: CampaignReport) => {
  const { snapshot } = await wholeReport(report)
  return new Set(mediaInText(snapshot).map(({ id }) => id))
})

/** What no map named the last time. Another window may have kept a picture that its map is just about to name. */
let doubtful: ReadonlySet<string> = new Set()

/** Drops the pictures of what players saw that neither a map nor an ended session names any more. */
export async function dropOldViews(): Promise<void> {
  const kept = await keptMapAssets()
  const { world, reports = [] } = (await readCampaign()).journal
  for (const { id } of world?.maps.flatMap(mediaOfMap) ?? []) kept.delete(id)
  // Each is megabytes of text, and the last evenings name nearly all that is left.
  for (const report of reports.toReversed()) {
    if (kept.size === 0) break
    for (const id of await archived(report)) kept.delete(id)
    await breathe()
  }
  const old = [...kept].filter((id) => doubtful.has(id))
  doubtful = kept
  if (old.length > 0) await forgetPlayerViews(old)
}

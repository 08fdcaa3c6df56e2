import { breathe } from '#contract/breathe.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { type MapMediaRef, mediaOfMap } from '#model/records/world/map-media.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { wholeReports } from '#model/rules/journal/shortened-reports.ts'
import { wholeReport } from '../db/report-snapshots.ts'

export interface NamedMedia {
  mapId: string
  media: MapMediaRef
}

const deepest = 10

/** The files that these maps name, and the maps in the campaign's archived sessions. */
export async function collectMapMedia(
  maps: readonly MapRecord[] = [],
  reports: Journal['reports'] = [],
  tooDeep = 'Too many nested map archives. Keep the original recovery export.',
  depth = 0,
): Promise<NamedMedia[]> {
  must(depth <= deepest, tooDeep)
  const found = maps.flatMap((map) => mediaOfMap(map).map((media) => ({ mapId: map.id, media })))
  // In a file that nobody has looked through, it may be missing.
  const told = reports.filter(({ snapshot }) => typeof snapshot === 'string')
  for (const report of wholeReports(told)) {
    await breathe()
    const { snapshot } = await wholeReport(report)
    if (!snapshot.includes('"media')) continue
    const { journal } = readSnapshot(snapshot)
    found.push(...(await collectMapMedia(journal?.world?.maps, journal?.reports, tooDeep, depth + 1)))
  }
  return found
}

/** A report that can't be read has no maps to show either. */
function readSnapshot(snapshot: string): Partial<CampaignTable> {
  try {
    return (JSON.parse(snapshot) as Partial<CampaignTable> | null) ?? {}
  } catch {
    return {}
  }
}

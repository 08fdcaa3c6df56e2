/*
 * Reads a campaign through a loose schema and gathers the map files it names, first from the maps
 * of its world, then from the snapshots of its sessions. A snapshot is JSON text read as a
 * campaign of its own, so the two functions call each other, one level deeper each time.
 */
import { must } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { NamedFile } from '#model/records/world/map-media.ts'
import { wholeReports } from '#model/rules/journal/shortened-reports.ts'

const file = z.object({ id: z.string().max(150), sha256: z.string().regex(/^[\da-f]{64}$/) })
const tabletop = z.object({ media: file.nullish(), frames: z.array(z.object({ media: file })).nullish() })
const campaign = z.object({
  journal: z.object({
    world: z.object({ maps: z.array(z.object({ tabletop: tabletop.nullish() })) }).nullish(),
    reports: z.array(z.object({ snapshot: z.string() })).nullish(),
  }),
})

/** Devices look no deeper, either. */
const deepest = 10

/** As many characters as ten years of evenings have. */
const mostToldShort = 3_000_000_000

/** The files of maps that a campaign and its ended sessions name. */
export function namedMedia(table: unknown, depth = 0): NamedFile[] {
  must(depth <= deepest, 'Too many nested campaign archives.')
  const read = campaign.safeParse(table)
  // Only the outermost campaign must fit the schema; an archived one that doesn't counts as naming
  // no files.
  must(read.success || depth > 0, 'This copy of a campaign is damaged. Nothing was saved.')
  const { world, reports } = read.data?.journal ?? {}
  const maps = world?.maps.flatMap((map) => map.tabletop ?? []) ?? []
  const own = maps.flatMap(({ media, frames }) => [media ?? [], frames?.map((frame) => frame.media) ?? []].flat())
  const sessions = wholeReports((reports ?? []) as CampaignReport[], mostToldShort)
  const archived = Array.from(sessions, ({ snapshot }) => mediaInSession(snapshot, depth)).flat()
  // The same id with two different hashes stays as two files.
  return [...new Map([...own, ...archived].map((each) => [`${each.id} ${each.sha256}`, each])).values()]
}

function mediaInSession(snapshot: string, depth: number): NamedFile[] {
  // The closing quote is left out on purpose: in a snapshot nested within this one it is escaped,
  // as in \"media\", and must be found too.
  if (!snapshot.includes('"media')) return []
  let table: unknown
  try {
    table = JSON.parse(snapshot)
  } catch {
    // What can't be read has no maps to show, either.
    return []
  }
  return namedMedia(table, depth + 1)
}

import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { recapDowntimeLines } from './downtime-lines.ts'
import { recapLootLines } from './loot-lines.ts'
import { type RecapSource, recapSource, type RecapViewer } from './recap-source.ts'
import { recapTradeLines } from './trade-lines.ts'
import { recapTravelLines } from './travel-lines.ts'

const recapSectionTitles = {
  loot: 'Loot and coin awarded',
  claims: 'Claims resolved',
  trade: 'Purchases and sales',
  travel: 'Travel',
  downtime: 'Downtime and services',
} as const

type SectionKey = keyof typeof recapSectionTitles

interface RecapSection {
  key: SectionKey
  title: string
  lines: string[]
}

export interface SessionRecap {
  sessionId: string
  name: string
  sections: RecapSection[]
}

/** In the order in which they are read; what the loot tells of is marked as used, so that trade doesn't repeat it. */
const builders: Record<SectionKey, (source: RecapSource) => string[]> = {
  loot: recapLootLines,
  claims: recapClaimLines,
  trade: recapTradeLines,
  travel: recapTravelLines,
  downtime: recapDowntimeLines,
}

/**
 * What happened to money and goods in one session, as its reader may know it. `since` has what was booked after an archived
 * one: some of it may take back what stands there.
 */
export function buildSessionRecap(
  table: CampaignTable,
  session: PlaySession,
  viewer: RecapViewer,
  since: readonly LedgerLine[] = [],
): SessionRecap {
  const source = recapSource(table, session, viewer, since)
  const sections = (Object.keys(builders) as SectionKey[]).flatMap((key) => {
    const lines = linesOrNone(() => builders[key](source))
    return lines.length > 0 ? [{ key, title: recapSectionTitles[key], lines }] : []
  })
  return { sessionId: session.id, name: session.name, sections }
}

/** Who got what out of the treasure pool. */
function recapClaimLines({ events, counts, nameOf }: RecapSource): string[] {
  return events.flatMap(({ lootResolution }) => {
    const awards = (lootResolution?.lots ?? []).flatMap(({ name, awards: given }) =>
      given
        .filter(({ purseId }) => counts(purseId))
        .map(({ purseId, quantity }) => `${name} × ${quantity} to ${nameOf(purseId)}`),
    )
    return awards.length > 0 ? [`Treasure pool: ${awards.join(', ')}.`] : []
  })
}

/** Archived campaigns can hold what this version can't make sense of: the rest of their recap is still worth reading. */
function linesOrNone(build: () => string[]): string[] {
  try {
    return build()
  } catch {
    return []
  }
}

/** The campaign that a recap is built from: players' recaps start from what they may see. */
export function buildRecapSafely(
  table: CampaignTable,
  isDm: boolean,
  viewFor: (table: CampaignTable) => CampaignTable,
): { source: CampaignTable } | { error: string } {
  if (isDm) return { source: table }
  try {
    return { source: viewFor(table) }
  } catch {
    return { error: 'The recap could not be built.' }
  }
}

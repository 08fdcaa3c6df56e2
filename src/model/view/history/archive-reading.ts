import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PeriodTotals } from '../../rules/journal/period-totals.ts'
import type { Viewer, ViewOptions } from '../viewing.ts'

/** Why an ended session tells nothing: its text is kept online, or doesn't read. */
export interface UnreadArchive {
  available: false
  deferred?: true
  /** It is for those who were there. */
  withheld?: true
  error: string
}

/** An ended session: the whole campaign as it stood then. */
export type ArchiveReading = { available: true; snapshot: CampaignTable } | UnreadArchive

/** What moved in a play session. */
export type ArchiveSummary = { available: true; summary: PeriodTotals } | UnreadArchive

/** Who reads an ended session. */
export type ArchiveViewer = Omit<Viewer, 'id'> &
  Partial<Pick<Viewer, 'id'>> &
  Pick<ViewOptions, 'ownedDevice' | 'tabletopProjected'>

export const deferredArchive: UnreadArchive = Object.freeze({
  available: false,
  deferred: true,
  error: 'This archived session is kept online. Load it to read it.',
})

export const withheldArchive: UnreadArchive = Object.freeze({
  available: false,
  withheld: true,
  error: 'You have no records of this session.',
})

export const unreadableArchive: UnreadArchive = Object.freeze({
  available: false,
  error: 'This archived report cannot be read. Totals are unavailable. Keep its original backup for recovery.',
})

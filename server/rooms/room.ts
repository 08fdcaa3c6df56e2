import type { Selectable } from 'kysely'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Schema } from '../database/schema.ts'

export type Seat = Selectable<Schema['seat']>

/**
 * A shared campaign at one revision, with all that its seats may hear of it. It never changes: what happens makes the
 * next one, and exactly what differs is written.
 */
export interface Room extends Omit<Selectable<Schema['room']>, 'bytes' | 'encounterActive' | 'hiddenEncounterId'> {
  /** Everybody who has a seat or had one, in the order of turns. */
  seats: readonly Seat[]
  /** By seat, the commands that wait for the end of its turn, as they were sent. */
  drafts: ReadonlyMap<string, readonly unknown[]>
  table: CampaignTable
}

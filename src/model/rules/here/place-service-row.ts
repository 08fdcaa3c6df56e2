import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { RecordReference } from '../../records/world/record-reference.ts'

export type PlaceServiceGroup = 'shops' | 'people' | 'services'

/** Something that a place offers. */
export interface PlaceServiceRow {
  readonly reference: RecordReference
  /** Where one record gives several rows. */
  readonly key?: string
  readonly label: string
  readonly kind: string
  /** The button's word. */
  readonly action: string
  /** Only the DM has this row: the party can't use it now. */
  readonly dmOnly: boolean
  /** Why the button does nothing. */
  readonly disabled?: string
}

/** The same where the party is. */
export interface HereRow extends PlaceServiceRow {
  readonly group: PlaceServiceGroup
  readonly detail: string
}

export interface PlaceViewer extends Rights {
  /** The shops that a player's seat is limited to. */
  readonly shopIds?: readonly string[]
}

/** Where a group stands, for whoever looks around there. */
export interface Surroundings {
  readonly table: CampaignTable
  readonly viewer: PlaceViewer
  readonly groupId: string
  /** The group's place and all around it. */
  readonly placeIds: ReadonlySet<string>
}

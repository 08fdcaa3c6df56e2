/*
 * Takes the fields marked as later ones out of a view. The readers that do it are made once per
 * schema when the module loads, and are then looked up by name, first for the parts of the view
 * and then for those of its journal.
 */
import { deepFreeze } from '../base/frozen.ts'
import { remembered } from '../base/remembered.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { laterFields } from '../records/later-field.ts'
import { withoutFields } from '../records/without-fields.ts'
import { campaignSchemas } from './for-players.ts'

const readers = new Map(
  Object.entries(campaignSchemas).flatMap(([name, schema]) => {
    // A schema without such fields gives no reader, and its part passes through unchanged.
    const read = withoutFields(laterFields, schema)
    return read ? [[name, read] as const] : []
  }),
)

function withoutLaterFields<Part extends object>(part: Part): Part {
  const entries = Object.entries(part).map(([name, value]) => [name, readers.get(name)?.(value) ?? (value as unknown)])
  return Object.fromEntries(entries) as Part
}

/** A seat's view for a page that was open before its server was updated. */
export const forEarlierPages = remembered((view: CampaignTable): CampaignTable =>
  deepFreeze({ ...withoutLaterFields(view), journal: withoutLaterFields(view.journal) }),
)

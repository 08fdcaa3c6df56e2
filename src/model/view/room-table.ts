import { withKnownFields } from '../base/read-told.ts'
import { z } from '../base/schema.ts'
import { validateTable } from '../checks/validate-table.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { campaignSchemas } from './for-players.ts'

const campaignSchema = z.looseObject({ ...campaignSchemas, journal: z.looseObject(campaignSchemas) })

/** Reads what a room has of its campaign, as `validateTable` does, and like `readTold` without what this page doesn’t know. */
export function validateRoomTable(table: unknown): CampaignTable | null {
  return validateTable(table) ?? validateTable(withKnownFields(campaignSchema, table))
}

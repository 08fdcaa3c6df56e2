import type { Selectable } from 'kysely'
import type { Schema } from '../../database/schema.ts'
import type { Room } from '../room.ts'
import type { StoredCampaign } from './changed-campaign.ts'

/** A room as the database has it. */
export type StoredRoom = Room & Selectable<Schema['room']> & StoredCampaign

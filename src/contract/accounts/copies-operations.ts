import { z } from '#model/base/schema.ts'
import { roomInputs } from '../rooms/room-inputs.ts'
import type { MapAssetAnswer } from '../rooms/room-answers.ts'
import { type Operations, takes } from '../operation.ts'
import type { ResumedSeat } from './account-operations.ts'

type Done = Record<string, never>

const copyId = z.string().max(150)

/** A copy as large as a campaign of many evenings, packed. */
const mostPackedBytes = 64_000_000

/** A whole campaign's backup. Only devices read it, and they check it before they use it. */
type CampaignPayload = Readonly<Record<string, unknown>>

const backupInput = z.object({
  name: z.string().trim().min(1).max(100),
  payload: z.record(z.string(), z.unknown()),
  campaignKey: z.string().regex(/^(?:room|device):[A-Za-z0-9_-]{1,64}$/),
  /** The oldest copy of this campaign, which goes for the new one. */
  replace: copyId.optional(),
})

const restoreInput = z.object({
  id: copyId,
  /** Tells a repeated request from a new one. */
  requestKey: z.string().regex(/^[A-Za-z0-9-]{16,80}$/),
})

const mapAssetsInput = z.object({
  /** The ended session whose maps are meant; otherwise the account's own copies. */
  record: z.object({ code: z.string().max(12), id: copyId }).optional(),
  request: roomInputs.mapAssets.shape.request,
})

/** The private copies of campaigns that an account keeps, and the files of their maps. */
export const copyOperations = {
  'POST backup': takes(backupInput, mostPackedBytes).answers<Done>(),
  'POST read-backup': takes(z.object({ id: copyId })).answers<{ payload: CampaignPayload }>(),
  'POST restore-backup': takes(restoreInput).answers<ResumedSeat>(),
  'POST map-assets': takes(mapAssetsInput).answers<MapAssetAnswer>(),
} satisfies Operations

import { z } from '../../base/schema.ts'
import { told } from '../who-reads.ts'
import { id, time } from '../fields.ts'

/** The campaign as it stood when a play session ended. */
export const campaignReportSchema = z.object({
  id,
  name: z.string().max(100),
  at: time,
  /** The seats that may read it; absent: everybody who reads the journal. */
  seatIds: z.array(id).optional(),
  /** Seats of those who were there as somebody else: they read only what the whole party knew. */
  readerIds: told(z.array(id).optional()),
  /** The whole campaign as JSON text. */
  snapshot: z.string(),
  /** The report could not be read, and this stands in its place. */
  error: z.string().optional(),
  /** The snapshot isn't on this device yet. */
  deferred: z.literal(true).optional(),
  /** Nor is it in the room yet: the device that put the campaign online is still sending it. */
  awaited: z.literal(true).optional(),
})

export type CampaignReport = z.infer<typeof campaignReportSchema>

import { z } from '../../base/schema.ts'

/** Whether the end of a session asks for downtime, and for how many days. */
export const downtimePromptSchema = z.object({ enabled: z.boolean(), days: z.int().min(0).max(3650) })

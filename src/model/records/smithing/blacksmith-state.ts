import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { sectionReader } from '../section-reader.ts'
import { smithOrderSchema } from './smith-order.ts'
import { smithProfileSchema } from './smith-profile.ts'

/** The forges that take commissions, and what was ordered there. */
export const blacksmithStateSchema = z.strictObject({
  profiles: z.array(smithProfileSchema).max(500).default([]),
  orders: z.array(smithOrderSchema).max(5000).default([]),
})

export type BlacksmithState = z.infer<typeof blacksmithStateSchema>

const readStoredBlacksmith = sectionReader(blacksmithStateSchema)

/** Smithing to be written to, with no forge yet. */
export function emptyBlacksmith(): BlacksmithState {
  return { profiles: [], orders: [] }
}

const noForges = deepFreeze(emptyBlacksmith())

/** The `blacksmith` section of the journal; an absent one has no forges and no commissions. */
export const readBlacksmith: Reader<BlacksmithState> = (value) => readStoredBlacksmith(value ?? noForges)

import { z } from '#model/base/schema.ts'
import { counter } from '#model/records/fields.ts'
import { type Operations, takes } from '../operation.ts'
import { removeInput } from './account-inputs.ts'
import type { AccountLibrary } from './account-operations.ts'

type Done = Record<string, never>

const code = z.string().max(12)

const campaignInput = z.discriminatedUnion('action', [
  z.object({ action: z.literal('rename'), code, name: z.string().trim().min(1).max(60) }),
  z.object({ action: z.literal('export'), code }),
  z.object({
    action: z.literal('delete'),
    code,
    /** The code once more, as the DM typed it. */
    confirm: z.string().max(12),
    revision: counter,
    /** The oldest copy of this campaign, which goes for the one that its deletion makes. */
    replace: z.string().max(150).optional(),
  }),
])

/** An account’s library, and what is done with the shared campaigns in it. */
export const libraryOperations = {
  /** The brief one comes without pictures, which may be many megabytes. */
  'GET library': takes(z.object({ brief: z.string().optional() })).answers<AccountLibrary>(),
  /** Only an export answers with something: the whole campaign, as a device's backup. */
  'POST campaign': takes(campaignInput).answers<{ payload?: Readonly<Record<string, unknown>> }>(),
  'POST archive': takes(z.object({ code, archived: z.boolean() })).answers<Done>(),
  'POST remove': takes(removeInput).answers<Done>(),
  /** They come in pages; `next` is where the one after this begins. */
  'POST recovery-records': takes(z.object({ code, after: z.string().max(150).optional() })).answers<{
    code: string
    records: readonly object[]
    next?: string
  }>(),
} satisfies Operations

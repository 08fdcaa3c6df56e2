import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { sectionReader } from '../section-reader.ts'
import { serviceOrderSchema } from './service-order.ts'
import { serviceProviderSchema } from './service-provider.ts'

export const servicesStateSchema = z.strictObject({
  providers: z.array(serviceProviderSchema).max(500).default([]),
  orders: z.array(serviceOrderSchema).max(5000).default([]),
  /** Only in a player's copy: days wait for the DM, and nobody takes an order meanwhile. */
  resting: z.literal(true).optional(),
})

export type ServicesState = z.infer<typeof servicesStateSchema>

const readStoredServices = sectionReader(servicesStateSchema)

/** Services to be written to, with no provider yet. */
export function emptyServices(): ServicesState {
  return { providers: [], orders: [] }
}

const noServices = deepFreeze(emptyServices())

/** The `services` section of the journal; an absent one has no providers and no orders. */
export const readServices: Reader<ServicesState> = (value) => readStoredServices(value ?? noServices)

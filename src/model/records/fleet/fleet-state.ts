/*
 * Defines the fleet section and reads it. Ships, facilities, voyages, boarding requests,
 * characters aboard and ship work lie in separate lists that refer to each other by id; the schema
 * checks each list by itself and doesn't test that those ids exist.
 */
import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { sectionReader } from '../section-reader.ts'
import { uniqueList } from '../unique-list.ts'
import { aboardEntrySchema, boardingRequestSchema } from './boarding.ts'
import { shipFacilitySchema } from './ship-facility.ts'
import { shipWorkSchema } from './ship-work.ts'
import { vesselSchema } from './vessel.ts'
import { voyageSchema } from './voyage.ts'

const duplicate = 'Duplicate fleet identities.'

/**
 * The key named in each list is what may not repeat. For `aboard` it is the purse, so a character
 * can't be on two ships at once.
 */
export const fleetSchema = z.strictObject({
  vessels: uniqueList(vesselSchema, 'propertyId', duplicate).max(1000).default([]),
  facilities: uniqueList(shipFacilitySchema, 'id', duplicate).max(1000).default([]),
  voyages: uniqueList(voyageSchema, 'id', duplicate).default([]),
  boarding: uniqueList(boardingRequestSchema, 'id', duplicate).default([]),
  aboard: uniqueList(aboardEntrySchema, 'purseId', duplicate).default([]),
  work: uniqueList(shipWorkSchema, 'jobId', duplicate).default([]),
})

export type FleetState = z.infer<typeof fleetSchema>

const readStoredFleet = sectionReader(fleetSchema)

/** A fleet to be written to, with no ship yet. */
export function emptyFleet(): FleetState {
  return fleetSchema.parse({})
}

/**
 * Stands in for null as well as undefined, and is frozen because readers share it.
 */
const noFleet = deepFreeze(emptyFleet())

/** The `fleet` section of the journal; an absent one has no ships. */
export const readFleet: Reader<FleetState> = (value) => readStoredFleet(value ?? noFleet)

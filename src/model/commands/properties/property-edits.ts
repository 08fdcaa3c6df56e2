/*
 * Changes a property's location and features, or its name and notes, on the holding that stands
 * for it. Each command compares what its sender last saw with what is stored, then fetches the
 * holding through `ownedProperty` and writes to it directly. A change of location must also pass a
 * look at the fleet, since vessels and facilities point to properties by id.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, name } from '../../records/fields.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import { propertyParticularsSchema } from '../../records/property/property-particulars.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'

/**
 * One shape serves twice, for what the sender saw and for what is to be saved. Null means that
 * there is none.
 */
const profile = { locationId: id.nullable(), property: propertyParticularsSchema.nullable() }

/** The DM says where a property lies and what it is like. */
export const propertyProfile = defineCommand({
  kind: 'property-profile',
  schema: z.object({ holdingId: id, before: z.object(profile), ...profile }),
  describe: () => 'Change a property’s location and features',
  saves: true,
  terms({ holdings }, { holdingId, before }) {
    // A holding leaves out what it doesn't have, while `before` says null, so absent fields are
    // read as null to be comparable. A holding that is gone reads as two nulls as well;
    // `ownedProperty` refuses it in `run`.
    const { locationId: location = null, property: particulars = null } = findById(holdings, holdingId) ?? {}
    return {
      'Property location or features changed elsewhere. Reload before saving.': [
        { locationId: location, property: particulars },
        before,
      ],
    }
  },
  run(context, { holdingId, locationId, property }) {
    const holding = ownedProperty(context, holdingId)
    const location = holding.locationId ?? null
    // Only a real move is checked. The features of a property with a vessel or dock can be saved
    // as long as its location stays the same.
    if (locationId !== location) assertNothingStaysBehind(context, holdingId)
    if (locationId === null) delete holding.locationId
    else holding.locationId = locationId
    if (property === null) delete holding.property
    else holding.property = property
    context.writeEvent({
      summary: `Property location and features saved: ${holding.name}`,
      purseId: holding.purseId,
    })
  },
})

/** Ships and whoever is aboard, and the ships in a dock, are where the property is. */
function assertNothingStaysBehind({ before }: CommandContext, propertyId: string): void {
  const { vessels, facilities } = readFleet(before.journal.fleet)
  must(
    !vessels.some((vessel) => vessel.propertyId === propertyId),
    'Use ship travel or DM Teleport Ship to move this vessel and its occupants.',
  )
  must(
    !facilities.some((facility) => facility.propertyId === propertyId),
    "A dock or shipyard needs its property's current location.",
  )
}

/** Whoever owns a property may name and describe it. */
export const propertyDetails = defineCommand({
  kind: 'property-details',
  forPlayers: true,
  batchable: true,
  schema: z.object({
    holdingId: id,
    before: z.object({ name: z.string(), notes: z.string() }),
    name,
    notes: z.string().max(4000),
  }),
  describe: () => 'Edit a property',
  saves: true,
  terms({ holdings }, { holdingId, before }) {
    // Here a missing holding leaves both values undefined, which cannot equal the strings in
    // `before`.
    const { name: known, notes: told } = findById(holdings, holdingId) ?? {}
    return { 'Property details changed. Reload before saving.': [{ name: known, notes: told }, before] }
  },
  run(context, { holdingId, name: newName, notes }) {
    const holding = ownedProperty(context, holdingId)
    context.ownPurse(holding.purseId)
    holding.name = newName
    holding.notes = notes
    context.writeEvent({ summary: `Property details updated: ${newName}`, purseId: holding.purseId })
  },
})

/**
 * Another kind of holding, a quantity of zero and a holding that isn't shown to the sender all end
 * in the same refusal. Callers change the returned record in place.
 */
function ownedProperty(context: CommandContext, holdingId: string): Holding {
  const holding = context.shownHolding(holdingId)
  return holding?.kind === 'property' && holding.quantity > 0 ? holding : refuse('Property no longer exists.')
}

/*
 * Sets what a ship is called, what it is like and what docks offer. The name is kept on the
 * property, the stat block on the vessel in the fleet, and the cargo limit on the property's site,
 * so one change of settings may write in two places. Vessels and facilities are replaced as whole
 * records. Before that, each command checks that the new record does not slip in a change which
 * belongs to another command.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { PropertyTemplate } from '../../records/estates/property-template.ts'
import { id, name } from '../../records/fields.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { shipFacilitySchema } from '../../records/fleet/ship-facility.ts'
import { type Vessel, vesselSchema } from '../../records/fleet/vessel.ts'
import type { Holding } from '../../records/items/holding.ts'
import { newPropertySite } from '../../rules/estates/setup-purchased-property.ts'
import { shipHolding } from '../../rules/fleet/ship-records.ts'
import { existingProperty, replaceRecord } from '../estates/define-estate-command.ts'
import { defineShipCommand, type ShipCommandWork, usableShip } from './define-ship-command.ts'
import { keyFrom } from './key-from.ts'

/** Whoever may use a ship may name it. */
export const shipName = defineShipCommand({
  kind: 'ship-name',
  forPlayers: true,
  schema: z.strictObject({ propertyId: id, before: z.string(), name }),
  describe: ({ name: newName }) => `Name a ship ${newName}`,
  // The name itself is compared instead of a fingerprint, so other changes to the ship don't stand
  // in the way of a new name.
  terms: ({ holdings }, { propertyId, before }) => ({
    'The ship name changed. Reload before saving.': [findById(holdings, propertyId)?.name, before],
  }),
  run(work, { propertyId, name: newName }) {
    // Called for its checks alone: the ship must be open to the actor and have a vessel. The name
    // is then written to the property.
    usableShip(work, propertyId)
    existingProperty(work, propertyId).name = newName
    return { propertyId, summary: `Ship named ${newName}.` }
  },
})

/** The DM turns a property into a ship, or says what a ship is like and costs. */
export const shipConfigure = defineShipCommand({
  kind: 'ship-configure',
  schema: z.strictObject({ before: vesselSchema.nullable(), vessel: vesselSchema }),
  describe: () => 'Change a ship’s settings',
  saves: 'vessel',
  terms: ({ journal }, { vessel: { propertyId }, before }) => ({
    'Ship settings changed. Reload before saving.': [
      readFleet(journal.fleet).vessels.find((vessel) => vessel.propertyId === propertyId),
      before,
    ],
  }),
  run(work, { vessel, before }) {
    const { table, fleet, operations } = work
    const { propertyId, stats } = vessel
    const ship = shipHolding(table, propertyId)
    const isThis = (one: { propertyId: string }) => one.propertyId === propertyId
    // Undefined as long as the property is no ship yet, which decides between the two sets of
    // rules below.
    const stored = readFleet(table.journal.fleet).vessels.find(isThis)
    // The operating fields must be the same in the copy that the DM started from and in the vessel
    // sent. Without such a copy, the stored vessel takes its place.
    if (stored)
      must(
        // What days have changed in it since then is merged.
        sameCanonical(operatingRecord(before ?? stored), operatingRecord(vessel)),
        'Use berth, travel, upgrades and arrears controls to change operating records.',
      )
    else {
      // The record is taken over whole, so a first one with arrears or installed upgrades would
      // give the ship a past it never had.
      must(
        sameCanonical(operatingRecord(vessel), newOperatingRecord),
        'New ships start docked without operating history.',
      )
      must(ship.locationId, "Set the ship's initial location before configuring it.")
    }
    // The hold follows the stat block: an existing site gets the new cargo weight as its limit,
    // and a property without a site gets one.
    const site = operations.sites.find(isThis)
    if (site) site.capacityWeight = stats.cargoWeight
    else openHold(work, ship, stats.cargoWeight)
    replaceRecord(fleet.vessels, vessel, isThis)
    return { propertyId, summary: 'Ship stat block, expenses and work definitions reviewed by DM.' }
  },
})

/**
 * Compared as a whole with what operatingRecord gives, so both need the same fields. One that is
 * added to just one of them would have every new ship refused.
 */
const newOperatingRecord = { mode: 'docked', facilityId: null, arrearsCopper: 0, expenseRemainder: 0, installed: [] }

/** What only sailing, berthing, working and paying change. */
function operatingRecord({ mode, facilityId, arrearsCopper, expenseRemainder, installed }: Vessel) {
  // A vessel field that is not listed here can be changed freely through the ship's settings.
  return { mode, facilityId, arrearsCopper, expenseRemainder, installed }
}

/** A ship stores its cargo as other properties store goods. */
function openHold({ table, operations }: ShipCommandWork, ship: Holding, capacityWeight: number): void {
  // An id of "Sea Star" gives "ship-sea-star".
  const key = keyFrom(`ship-${ship.id}`)
  const template: PropertyTemplate = operations.templates.find((known) => known.key === key) ?? {
    key,
    name: 'Ship operations',
    propertyType: 'other',
    capabilities: ['storage', 'transport', 'trade'],
    recipes: [],
  }
  // If the template was found above, it is already in the list, and pushing it again would put it
  // there twice.
  if (!operations.templates.some((known) => known.key === key)) operations.templates.push(template)
  const owner = findById(table.purses, ship.purseId)
  // The ship's own weight comes after the spread, so that it wins over whatever capacity the new
  // site brings.
  operations.sites.push({ ...newPropertySite(ship.id, template, [], owner), capacityWeight })
}

/** The DM says what a dock or shipyard offers, to whom and at what price. */
export const shipFacility = defineShipCommand({
  kind: 'ship-facility',
  schema: z.strictObject({ before: shipFacilitySchema.nullable(), facility: shipFacilitySchema }),
  describe: () => 'Change a dock or shipyard',
  saves: 'facility',
  terms: ({ journal }, { facility, before }) => ({
    'Facility changed. Reload before saving.': [findById(readFleet(journal.fleet).facilities, facility.id), before],
  }),
  run(work, { facility }) {
    const { table, fleet } = work
    const { vessels, facilities } = readFleet(table.journal.fleet)
    const stored = findById(facilities, facility.id)
    // For a new facility the first comparison is already true, as undefined equals neither an id
    // nor null, so the second never reads from a missing record.
    const hasMoved = stored?.propertyId !== facility.propertyId || stored.locationId !== facility.locationId
    // Vessels refer to a facility by its id, so moving it would take the ships in it along. Its
    // prices and offers may change while ships lie there.
    must(
      !stored || !hasMoved || !vessels.some(({ facilityId }) => facilityId === facility.id),
      "Move stored ships before changing the facility's identity or location.",
    )
    replaceRecord(fleet.facilities, facility, (known) => known.id === facility.id)
    const { propertyId, locationId, name: facilityName } = facility
    // A facility that belongs to a property is told of under that property, whose purse
    // defineShipCommand then adds to the event; one without a property is told of by its place.
    return {
      ...(propertyId === null ? { locationId } : { propertyId }),
      // Its name would tell everybody that it exists.
      ...(facility.public ? { forParty: true } : { dmOnly: true }),
      summary: `Reviewed ${facilityName} storage and shipyard terms.`,
    }
  },
})

/*
 * Turns the harbour's campaign into one where the Gull is sailing, and freezes the result. `atSea`
 * first lets `harbour` build the table with an active voyage, then rewrites holdings, world and
 * staff so that they agree with a ship that has left port. Overrides for the vessel and the voyage
 * are merged into the defaults, while those for the fleet and the journal replace whole entries.
 */
import { deepFreeze } from '../base/frozen.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { EstateStaff } from '../records/estates/estate-staff.ts'
import { emptyFinance } from '../records/finance/finance-state.ts'
import type { FleetState } from '../records/fleet/fleet-state.ts'
import type { ShipFacility } from '../records/fleet/ship-facility.ts'
import type { Vessel } from '../records/fleet/vessel.ts'
import type { Voyage } from '../records/fleet/voyage.ts'
import type { Journal } from '../records/journal/journal.ts'
import { position } from './campaign.ts'
import { gull, harbour, scouts, voyage, yard } from './ship.ts'

/** A dock for everybody in the town to which the Gull sails. */
export const pier: ShipFacility = { ...yard, id: 'pier', name: 'Pier', locationId: 'mill' }

interface AtSea {
  vessel?: Partial<Vessel>
  crossing?: Partial<Voyage>
  fleet?: Partial<FleetState>
  staff?: EstateStaff[]
  journal?: Partial<Journal>
}

/** The Gull, under way to the town that has the mill. Ana sails it, and the scouts come along. */
export function atSea({ vessel, crossing, fleet, staff = [], journal = {} }: AtSea = {}): CampaignTable {
  const aboard = ['ana', 'ben', 'cleo'].map((purseId) => ({ purseId, propertyId: 'gull', returnInParty: true }))
  // `fleet` comes last: if it brings its own `vessels` or `voyages`, then `vessel` or `crossing`
  // has no effect.
  const inPort = harbour({
    fleet: {
      vessels: [{ ...gull, sailingCopper: 30, dockedCopper: 12, mode: 'sailing', ...vessel }],
      facilities: [yard, pier],
      voyages: [{ ...voyage, status: 'active', ...crossing }],
      aboard,
      ...fleet,
    },
  })
  const { holdings, journal: known } = inPort
  const { world, propertyOperations } = known
  // These replace the harbour's positions, Mira's included. Ana is out of the party, and the other
  // two travel as scouts.
  const characterPositions = [
    position({ inParty: false }),
    ...['ben', 'cleo'].map((purseId) => position({ purseId, groupId: 'scouts' })),
  ]
  // At sea the Gull and the scouts are at no location: the ship's holding loses its `locationId`,
  // and the group's becomes null. Other holdings get theirs back if they had one.
  return deepFreeze({
    ...inPort,
    holdings: holdings.map(({ locationId, ...each }) =>
      each.id === 'gull' ? each : { ...each, ...(locationId && { locationId }) },
    ),
    journal: {
      ...known,
      finance: emptyFinance(),
      ...(world && { world: { ...world, characterPositions, groups: [{ ...scouts, locationId: null }] } }),
      ...(propertyOperations && { propertyOperations: { ...propertyOperations, staff } }),
      ...journal,
    },
  })
}

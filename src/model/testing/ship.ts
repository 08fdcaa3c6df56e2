/*
 * Sets up the party's ship at the docks and sends commands about it. `harbour` builds the campaign
 * from the constants here, which belong together by the property id `gull`. `tryAtGull` sends one
 * command and hands back the new table or the refusal, and `afterAtGull` chains several of them,
 * each on the table the last one left. `fleetOf` and `gullOf` read the outcome.
 */
import { refuse } from '../base/refusal.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { PropertyTemplate } from '../records/estates/property-template.ts'
import { defaultShipConfig } from '../records/fleet/default-ship-config.ts'
import { emptyFleet, type FleetState } from '../records/fleet/fleet-state.ts'
import type { ShipFacility } from '../records/fleet/ship-facility.ts'
import type { Vessel } from '../records/fleet/vessel.ts'
import type { Voyage } from '../records/fleet/voyage.ts'
import type { Holding } from '../records/items/holding.ts'
import type { PartyGroup } from '../records/party/party-group.ts'
import { emptyWorld } from '../records/world/world-state.ts'
import { newPropertySite } from '../rules/estates/setup-purchased-property.ts'
import { shipFingerprint } from '../rules/fleet/ship-fingerprint.ts'
import { playerView } from '../view/player-view.ts'
import { holding, position, purse } from './campaign.ts'
import { barnTemplate, estate, millTemplate, tryAt } from './estate.ts'

/**
 * The same id stands on the holding, the property site and the vessel.
 */
export const aboardGull = { kind: 'property', propertyId: 'gull' } as const

/**
 * Template and vessel both start from `defaultShipConfig()`, so they agree until a test overrides
 * one of them.
 */
export const shipTemplate: PropertyTemplate = {
  key: 'ship',
  name: 'Ship',
  propertyType: 'other',
  capabilities: ['storage', 'transport', 'trade'],
  ship: defaultShipConfig(),
}

/**
 * Docked, but at no facility: a test that wants the ship in the yard sets `facilityId` itself.
 */
export const gull: Vessel = {
  ...defaultShipConfig(),
  propertyId: 'gull',
  mode: 'docked',
  facilityId: null,
  installed: [],
  arrearsCopper: 0,
  expenseRemainder: 0,
  dmNotes: 'Leaks.',
}

/** A yard for everybody, with one place. */
export const yard: ShipFacility = {
  id: 'yard',
  propertyId: null,
  name: 'Yard',
  locationId: 'docks',
  public: true,
  accessPurseIds: [],
  slots: 1,
  maxLengthFeet: 60,
  maxDimensions: 'Gargantuan',
  dockCopper: 5,
  dryCopper: 3,
  yardCopper: 8,
  repair: true,
  upgrades: true,
}

/** A day's voyage to the town that has the mill. */
export const voyage: Voyage = {
  id: 'crossing',
  propertyId: 'gull',
  originId: 'docks',
  destinationId: 'mill',
  destinationFacilityId: null,
  durationMinutes: 1440,
  elapsedMinutes: 0,
  budgetCopper: 100,
  spentCopper: 0,
  travelExpenseRemainder: 0,
  payerId: 'fund',
  captainId: null,
  crewPurseIds: ['ana'],
  status: 'proposed',
  message: '',
  requestedBy: 'ana',
  routeVersion: 1,
  routeNotes: '',
}

/**
 * The group doesn't list its members. Ben and Cleo belong to it through the `groupId` of their
 * positions, so renaming the id means changing those too.
 */
export const scouts: PartyGroup = {
  id: 'scouts',
  name: 'Scouts',
  colour: 'blue',
  status: 'active',
  locationId: 'docks',
  createdAt: 0,
}

/**
 * `vessel` is merged into the Gull, and `cargo` is added to the goods beside her. `fleet` replaces
 * whole lists, so `vessels` given there make `vessel` useless.
 */
interface Harbour {
  vessel?: Partial<Vessel>
  cargo?: readonly Holding[]
  fleet?: Partial<FleetState>
}

/**
 * The party's ship, the Gull, at the docks. Ana is there with Mira, one of the world's people, and Ben and Cleo are the
 * scouts.
 */
export function harbour({ vessel, cargo = [], fleet }: Harbour = {}): CampaignTable {
  // Shared by the purse and the person below, so that both carry the same id and name.
  const mira = { id: 'mira', name: 'Mira' }
  // The ship is the property of `fund`, the purse that also pays for `voyage`: its 500 cp cover
  // the voyage's budget of 100. The site is open to party members, so access doesn't hang on
  // owning that purse.
  return estate({
    purses: [
      purse({ copper: 1000 }),
      purse({ id: 'ben', name: 'Ben' }),
      purse({ id: 'cleo', name: 'Cleo' }),
      purse({ ...mira, control: 'npc', nonParty: false }),
      purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 500 }),
      purse({ id: 'chest', name: 'Corn chest', control: 'npc', nonParty: true }),
    ],
    goods: [holding({ id: 'gull', purseId: 'fund', kind: 'property', name: 'Gull', locationId: 'docks' }), ...cargo],
    operations: {
      templates: [shipTemplate, millTemplate, barnTemplate],
      sites: [{ ...newPropertySite('gull', shipTemplate, []), access: 'party-members' }],
    },
    journal: {
      fleet: { ...emptyFleet(), vessels: [{ ...gull, ...vessel }], facilities: [yard], ...fleet },
      world: {
        ...emptyWorld(),
        npcs: [
          {
            ...mira,
            locationId: 'docks',
            visible: true,
            description: '',
            barterAllowed: false,
            controllerPurseId: null,
          },
        ],
        groups: [scouts],
        characterPositions: [
          position({ purseId: 'ben', groupId: 'scouts' }),
          position({ purseId: 'cleo', groupId: 'scouts' }),
          position({ purseId: 'mira' }),
        ],
      },
    },
  })
}

/** Somebody sends a command about the Gull. */
export type Step = readonly [actor: Actor, command: { kind: string; [field: string]: unknown }]

/** What comes of it, or the sentence that refuses it. Whoever decides on it sees the ship as it is. */
export function tryAtGull(table: CampaignTable, [actor, command]: Step): CampaignTable | string {
  // Taken from the actor's own view rather than from the full table, because the actor can only
  // vouch for what they are shown. It is computed anew for each command, as an earlier command may
  // have changed the ship.
  const before = shipFingerprint(playerView(table, actor, { directory: true }), 'gull')
  // The id follows the number of events: with three in the journal it is `c3`. It stays the same
  // while no event is added, so a step that needs a distinct id brings its own. The command is
  // spread last and can therefore replace the id, the property or `before`, for example with an
  // outdated fingerprint.
  const sent = { id: `c${table.journal.events.length}`, propertyId: 'gull', before, ...command }
  // Passing through JSON drops fields that are undefined, so a step with `before: undefined` sends
  // no fingerprint at all.
  return tryAt(table, actor, JSON.parse(JSON.stringify(sent)) as object)
}

export function afterAtGull(start: CampaignTable, ...steps: readonly Step[]): CampaignTable {
  // A refusal comes back as a string and is passed to `refuse`, so a step that fails in the middle
  // can't be mistaken for a table. With no steps, `start` itself is returned. To look at a
  // refusal, use `tryAtGull` for the last step.
  return steps.reduce((table, step) => {
    const done = tryAtGull(table, step)
    return typeof done === 'string' ? refuse(done) : done
  }, start)
}

/**
 * The fleet is optional in a journal. Refusing here spares the callers a check for undefined.
 */
export const fleetOf = ({ journal }: CampaignTable) => journal.fleet ?? refuse('There is no fleet.')
/**
 * Looks for the property id, not the position in the list, so other vessels may stand before the
 * Gull.
 */
export const gullOf = (table: CampaignTable) =>
  fleetOf(table).vessels.find(({ propertyId }) => propertyId === 'gull') ?? refuse('There is no ship.')

/*
 * Builds the ship that a new one starts from: stats, running costs, repair terms and one upgrade
 * to offer. Its three components go through unharmed, which fills in their current HP. The one
 * hull and the distinct component ids are what shipStatsSchema demands, so keep both when changing
 * the list.
 */
import type { ShipConfig } from './ship-config.ts'
import type { ShipComponent } from './ship-stats.ts'

/** The configuration proposed for a new ship. */
export function defaultShipConfig(): ShipConfig {
  // Built anew at each call, nested lists included, so a caller may edit its copy without changing
  // the next proposal.
  return {
    stats: {
      vesselType: 'Custom sailing ship',
      size: 'Gargantuan',
      dimensions: 'DM-defined',
      lengthFeet: 60,
      str: 20,
      dex: 10,
      con: 20,
      speedFeet: 30,
      milesPerDay: 48,
      minimumCrew: 1,
      passengers: 10,
      cargoWeight: 10_000,
      components: [
        unharmed({ id: 'hull', name: 'Hull', kind: 'hull', ac: 15, maxHp: 200, threshold: 10 }),
        unharmed({ id: 'helm', name: 'Helm', kind: 'helm', ac: 15, maxHp: 50, threshold: 0 }),
        unharmed({ id: 'sails', name: 'Sails', kind: 'movement', ac: 12, maxHp: 100, threshold: 0 }),
      ],
      defenses: 'DM-defined resistances and immunities',
      actions: 'DM-defined actions and installed weapons',
    },
    sailingCopper: 0,
    dockedCopper: 0,
    storedCopper: 0,
    repairCopperPerHp: 10,
    repairHpPerDay: 20,
    repairMaterials: [],
    upgrades: [
      {
        key: 'cargo-expansion',
        name: 'Cargo expansion',
        laborDays: 3,
        laborCopper: 10_000,
        materials: [],
        cargoWeight: 1000,
        speedFeet: 0,
        milesPerDay: 0,
        passengers: 0,
        hullHp: 0,
        hullAc: 0,
      },
    ],
  }
}

/**
 * Leaving `hp` out of the parameter keeps it from disagreeing with `maxHp`: a hull given 200 at
 * most starts at 200.
 */
function unharmed(component: Omit<ShipComponent, 'hp'>): ShipComponent {
  return { ...component, hp: component.maxHp }
}

import type { MapTurnState } from '../rules/maps/movement.ts'

/** How a caller runs a command; on the device all are off but `source`, `random` and, for the DM, `manualRolls`. */
export interface ApplyOptions {
  /** When it was done, where it waited for a connection. */
  doneAt?: number | undefined
  /** The time where the campaign is, for a device that shows another one's. */
  arrivedAt?: number
  /** Where rolls are made; handlers that roll refuse without it and `random`, and store it with each roll. */
  source?: 'local' | 'server'
  /** A d100 for the roll that a key names. */
  random?: (key: string) => number
  /** The DM may enter rolls by hand. */
  manualRolls?: boolean
  /** A projection on a copy that isn't the authority and may lack records. */
  preview?: boolean
  /** A sale to a merchant who secretly can't afford it goes through for now; the end of the turn settles it. */
  staged?: boolean
  /** Collects such shortfalls over a batch instead of refusing at once. */
  merchantShortfalls?: string[]
  /** Collects the groups that a batch empties for now instead of refusing at once: its last command may fill them. */
  emptiedGroups?: Set<string>
  /** The client that built the command can't show these price rules: a price they change is refused. */
  marketEventsUnsupported?: boolean
  factionsUnsupported?: boolean
  settlementLimitsUnsupported?: boolean
  /** The client that built the command can neither vote on a split of the party nor ask for one. */
  zoneRequestsUnsupported?: boolean
  /** The seats of a shared room with their purses. */
  playerSeats?: readonly { id: string; purseIds: readonly string[] }[]
  /** Whose turn it is in the fight on the command's map. Only a room's server knows. */
  mapCombat?: MapTurnState
}

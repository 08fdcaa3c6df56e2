import { shipBerth, shipTeleport } from './ship-berth.ts'
import { shipBoard, shipBoardGroup, shipBoardReview } from './ship-board.ts'
import { shipArrears, shipDamage } from './ship-damage.ts'
import { shipConfigure, shipFacility, shipName } from './ship-settings.ts'
import { shipVoyage } from './ship-voyage.ts'
import { shipWork } from './ship-work.ts'

/** Ships: what they are like, who is aboard, where they lie and sail, and what is done to them. */
export const fleetCommands = [
  shipName,
  shipConfigure,
  shipFacility,
  shipBerth,
  shipBoardGroup,
  shipBoard,
  shipBoardReview,
  shipVoyage,
  shipDamage,
  shipTeleport,
  shipWork,
  shipArrears,
] as const

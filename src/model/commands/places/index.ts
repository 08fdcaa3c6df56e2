import { marketLocation } from './market-location.ts'
import { marketNameImport } from './market-name-import.ts'
import { partyLocation } from './party-location.ts'
import { partyMapPosition } from './party-map-position.ts'
import { chooseSettlementLadder, limitSettlements, saveSettlementProfile } from './settlements.ts'
import { zoneSave } from './zone-save.ts'

/** Where the campaign's places are and how big, and where the party is. */
export const placeCommands = [
  marketLocation,
  marketNameImport,
  partyLocation,
  partyMapPosition,
  zoneSave,
  saveSettlementProfile,
  chooseSettlementLadder,
  limitSettlements,
] as const

import { marketLocation } from './market-location.ts'
import { marketNameImport } from './market-name-import.ts'
import { partyLocation } from './party-location.ts'

/** Where the campaign's places are, and where the party is. */
export const placeCommands = [marketLocation, marketNameImport, partyLocation] as const

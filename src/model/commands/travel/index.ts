import { partyJourney } from './party-journey.ts'
import { saveTravelSettings } from './travel-settings.ts'

/** The party's ways over the land. Days of downtime move it along them. */
export const travelCommands = [partyJourney, saveTravelSettings] as const

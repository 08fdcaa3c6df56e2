import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { endLostAttunements } from './end-lost-attunements.ts'
import { dropPlacesOfDeletedPurses, nameNpcsByTheirPurses } from './follow-purses.ts'
import { recordEndedIdentities, redactNewRecords } from './keep-identities-secret.ts'
import { openCityExchanges } from './open-city-exchanges.ts'

/**
 * What follows from a command whatever its kind was, told by comparing the campaign before and after. A step gives back
 * the very table when nothing follows.
 */
export type ClosingStep = (after: CampaignTable, run: CommandRun) => CampaignTable

/** In this order: what one writes, the next may have to cover. */
export const closingSteps: readonly ClosingStep[] = [
  endLostAttunements,
  recordEndedIdentities,
  redactNewRecords,
  openCityExchanges,
  dropPlacesOfDeletedPurses,
  nameNpcsByTheirPurses,
]

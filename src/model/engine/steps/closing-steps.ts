import type { ClosingStep } from '../../commands/command-run.ts'
import { endLostAttunements } from './end-lost-attunements.ts'
import { recordEndedIdentities, redactNewRecords } from './keep-identities-secret.ts'
import { keepPoolSound } from './keep-pool-sound.ts'
import { openCityExchanges } from './open-city-exchanges.ts'
import { reconcileZoneRequests } from './reconcile-zone-requests.ts'
import { stepsAfterEdits } from './steps-after-edits.ts'

/** They close every command, in this order: what one writes, the next may have to cover. */
export const closingSteps: readonly ClosingStep[] = [
  keepPoolSound,
  endLostAttunements,
  recordEndedIdentities,
  redactNewRecords,
  openCityExchanges,
  ...stepsAfterEdits,
  reconcileZoneRequests,
]

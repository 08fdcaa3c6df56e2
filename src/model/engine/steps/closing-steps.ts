import type { ClosingStep } from '../../commands/command-run.ts'
import { askDmForAbsent } from './ask-dm-for-absent.ts'
import { keepToShare } from './keep-to-share.ts'
import { openCityExchanges } from './open-city-exchanges.ts'
import { showFigures } from './show-figures.ts'
import { stepsAfterEdits } from './steps-after-edits.ts'
import { tellOfTerms } from './tell-of-terms.ts'

/** They close every command. */
export const closingSteps: readonly ClosingStep[] = [
  openCityExchanges,
  showFigures,
  ...stepsAfterEdits,
  askDmForAbsent,
  tellOfTerms,
  keepToShare,
]

import type { ClosingStep } from '../../commands/command-run.ts'
import { followEyes } from './follow-eyes.ts'
import { nameNpcsByTheirPurses } from './follow-purses.ts'
import { forgetAtProperties } from './forget-at-properties.ts'
import { forgetInQuests } from './forget-in-quests.ts'
import { forgetOnMaps } from './forget-on-maps.ts'
import { takeOffInFunds } from './take-off-in-funds.ts'

/** What follows from a change by hand as well as from a command. */
export const stepsAfterEdits: readonly ClosingStep[] = [
  takeOffInFunds,
  nameNpcsByTheirPurses,
  forgetInQuests,
  forgetAtProperties,
  forgetOnMaps,
  followEyes,
]

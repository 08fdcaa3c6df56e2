import { defaultPreferences } from '#platform/preferences/preferences.ts'
import { DiceRollOverlay } from './dice-roll-overlay.tsx'

/** The dice on the table's own screen, which shows every roll it is told of and has no preferences. */
export function PlayerDisplayDice() {
  return <DiceRollOverlay enabled isForTable colorId={defaultPreferences.diceColor} />
}

import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { DiceRollOverlay } from './dice-roll-overlay.tsx'

/** The dice of this device, as its user likes them. */
export function DiceOverlayHost() {
  const { diceAnimation, diceColor } = usePreferences().prefs
  return <DiceRollOverlay enabled={diceAnimation} colorId={diceColor} />
}

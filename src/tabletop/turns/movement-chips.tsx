import { plainFigures } from '#model/base/money/read-number.ts'
import type { TurnMovement } from '#model/rules/maps/map-combat.ts'

/**
 * The walking speed in a sheet's text, such as "30 ft., fly 60 ft."; undefined without one. German and French books have
 * 9 m for 30 ft.
 */
export function speedInFeet(text: string): number | undefined {
  const written = plainFigures(text)
  const [, metres] = /^\D*(\d{1,3}(?:[.,]\d)?)\s*m(?:et[a-z]+)?(?![a-z])/i.exec(written) ?? []
  if (metres) return Math.round(Number(metres.replace(',', '.')) / 1.5) * 5
  return Number(/\d{1,4}/.exec(written)?.[0]) || undefined
}

interface MovementChipsProps {
  movement: TurnMovement
  /** How far the player's character walks, where it stands on the map. */
  speedFeet?: number | undefined
  /** Players see only a part of the map. */
  isCovered?: boolean
}

/** What players may do with their tokens now, where they move them without asking. */
export function MovementChips({ movement, speedFeet, isCovered = false }: MovementChipsProps) {
  if (movement.mode === 'approval') return null
  return (
    <p role="group" aria-label="Your movement" className="map-guide">
      {movementTexts(movement, speedFeet, isCovered).map((text) => (
        <span key={text}>{text}</span>
      ))}
    </p>
  )
}

function movementTexts(
  { mode, combat, myTurn, next }: TurnMovement,
  speedFeet: number | undefined,
  isCovered: boolean,
) {
  if (mode === 'off') return ['The DM moves the tokens on this map']
  if (!combat)
    return ['Free movement: no combat', ...(isCovered ? ['Fog: you can only move into what you can see'] : [])]
  if (!myTurn) return [next ? `Waiting: ${next.label} is next after ${next.after}` : 'Waiting for your turn']
  const speed = speedFeet ? [`Speed ${speedFeet} ft (from your sheet, shown as a guide)`] : []
  return ['Combat: turn-based movement', ...speed]
}

import type { TurnMovement } from '#model/rules/maps/map-combat.ts'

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

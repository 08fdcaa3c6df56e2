/*
 * Shows the DM which initiative totals the room's roll log holds for this encounter, and hands the
 * same list to onTake when the button is pressed. Nothing is kept here: each render derives the
 * list anew from the encounter, the rolls and the server's time.
 */
import { findById } from '#model/base/index-of-id.ts'
import { joinNames } from '#model/base/text.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { type Rolled, rolledInitiative } from '#model/rules/encounters/rolled-initiative.ts'
import { serverNow } from '#platform/server-clock.ts'
import { useRollLog } from '#shell/dice/use-roll-log.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'

interface RolledInitiativeProps {
  /** The room's. */
  code: string
  encounter: Encounter
  onTake: (rolled: readonly Rolled[]) => void
}

/** Players roll on their phones, and their rolls pass by while the DM is still looking for the goblins'. */
export function RolledInitiative({ code, encounter, onTake }: RolledInitiativeProps) {
  const { rolls } = useRollLog({ code })
  const rolled = rolledInitiative(encounter, rolls, serverNow())
  // Without totals the whole status line stays away, so the wording below can count on one entry
  // at least.
  if (rolled.length === 0) return null
  const told = rolled.map(({ id, total }) => `${findById(encounter.combatants, id)?.name} ${total}`)
  return (
    <div role="status" className="battle-behind">
      Rolled for initiative: {joinNames(told)}.
      <LinkButton onClick={() => onTake(rolled)}>
        {rolled.length === 1 ? 'Take this number' : 'Take these numbers'}
      </LinkButton>
    </div>
  )
}

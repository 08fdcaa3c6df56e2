import { memo } from 'react'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'

type Creature = Pick<Combatant, 'name' | 'sourceKey'> & { type?: string }

/** What a creature looks like, as far as its name and its book tell. */
export function CreatureFace({ creature: { name, sourceKey, type } }: { creature: Creature }) {
  return <Face name={name} sourceKey={sourceKey} type={type} />
}

/** Finding the emblem takes longer than drawing the rest of a row. */
const Face = memo(function Face({
  name,
  sourceKey,
  type,
}: {
  name: string
  sourceKey: string
  type: string | undefined
}) {
  return (
    <span className="who creature-face">
      <FantasyIcon
        entry={{ kind: 'creatures', key: sourceKey || undefined, name, type }}
        size={26}
        className="fantasy-icon--plain"
      />
    </span>
  )
})

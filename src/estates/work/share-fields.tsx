import type { Purse } from '#model/records/characters/purse.ts'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { Person } from '#ui/icons/person.tsx'

interface ShareFieldsProps {
  people: readonly Purse[]
  /** What is asked of everybody, behind their name. */
  label: string
  shareOf: (purseId: string) => number
  onChange: (purseId: string, share: number) => void
}

/** How much of their day everybody gives. */
export function ShareFields({ people, label, shareOf, onChange }: ShareFieldsProps) {
  if (people.length === 0) return null
  return (
    <ul className="work-shares">
      {people.map(({ id, name, portrait }) => (
        <li key={id}>
          <label>
            <Person small name={name} portrait={portrait} />
            <span>
              {name}: {label}
            </span>
            <ShareInput value={shareOf(id)} onChange={(share) => onChange(id, share)} />
          </label>
        </li>
      ))}
    </ul>
  )
}

/** A number from 0 to 100, small enough to stand at the end of its line. */
export function ShareInput({ value, onChange }: { value: number; onChange: (value: number) => void }) {
  return <NumberInput className="input--count" max={100} value={value} onChange={onChange} />
}

import { clsx } from 'clsx'
import { Person } from '../icons/person.tsx'

interface PersonChoiceProps {
  /** What is chosen, read aloud. */
  label: string
  /** Differs from that of every other choice on the page. */
  name: string
  people: readonly { id: string; name: string; classes?: string; portrait?: string }[]
  value: string | undefined
  onChange: (id: string) => void
  disabled?: boolean
}

/** One of several people, by their faces. */
export function PersonChoice({ label, name, people, value, onChange, disabled }: PersonChoiceProps) {
  return (
    <fieldset className="faces" disabled={disabled}>
      <legend className="read-aloud">{label}</legend>
      {people.map((person) => (
        <label key={person.id} className={clsx('face-choice', person.id === value && 'is-chosen')}>
          <Person name={person.name} portrait={person.portrait} />
          <span>
            <span className="name">{person.name}</span>
            {person.classes && <span className="block small hint">{person.classes}</span>}
          </span>
          <input type="radio" name={name} checked={person.id === value} onChange={() => onChange(person.id)} />
        </label>
      ))}
    </fieldset>
  )
}

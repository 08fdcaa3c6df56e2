/*
 * Draws the marks that tell groups apart, and the controls that rename, recolour and fill them.
 * Nothing here keeps state: values come in as props and each change goes out through a callback,
 * so the screen changes only when the caller passes new values. A colour becomes a class such as
 * g-blue, used alike by badges, colour radios and letter buttons.
 */
import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { type GroupColour, groupColours } from '#model/records/party/party-group.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { Person } from '#ui/icons/person.tsx'
import './groups.css'

interface Mark {
  letter: string
  /**
   * 'none' is for a mark that belongs to no group, such as the one for characters who are away. It
   * gives the class g-none.
   */
  colour: GroupColour | 'none'
}

/** The letter that a group goes by, on its colour. The name beside it is what is read aloud. */
export function GroupBadge({ letter, colour, large = false }: Mark & { large?: boolean }) {
  return (
    <span aria-hidden className={clsx('group-letter', large && 'group-letter--large', `g-${colour}`)}>
      {letter}
    </span>
  )
}

/**
 * Everything but text goes on to the badge, so callers can spread a whole group summary into it.
 * The badge is hidden from screen readers, so text has to make sense without the letter.
 */
export function GroupChip({ text, ...mark }: Mark & { text: ReactNode }) {
  return (
    <span className="inline-flex items-center gap-2">
      <GroupBadge {...mark} />
      <span>{text}</span>
    </span>
  )
}

/**
 * The Record type asks for a label for each GroupColour, so a new colour doesn't compile until it
 * has one here.
 */
const colourLabels: Readonly<Record<GroupColour, string>> = {
  green: 'Green',
  blue: 'Blue',
  amber: 'Amber',
  plum: 'Plum',
  teal: 'Teal',
  red: 'Red',
}

interface GroupEditorProps {
  letter: string
  colour: GroupColour
  name: string
  onName: (name: string) => void
  /** Those that another group has. */
  taken: readonly GroupColour[]
  onColour: (colour: GroupColour) => void
  /**
   * Without it no Remove button is drawn, which is how a caller keeps a group from being removed.
   */
  onRemove?: (() => void) | undefined
  children?: ReactNode
}

/** What a group is called and how it is told apart. */
export function GroupEditor(props: GroupEditorProps) {
  // The letter also names the set of radios, as in 'colour-B'. Editors shown together need
  // different letters, or the browser would treat their colours as one set and allow a single
  // choice among them.
  const { letter, colour, name, onName, taken, onColour, onRemove, children } = props
  return (
    <section className="group-editor" aria-label={`Group ${letter}`}>
      <GroupBadge letter={letter} colour={colour} large />
      <div className="grid min-w-0 gap-3">
        <TextField
          label={`Group ${letter} name`}
          value={name}
          maxLength={60}
          placeholder={letter === 'A' ? 'Harbour watch' : 'Ironhold riders'}
          onChange={onName}
        />
        <fieldset>
          <legend className="read-aloud">Color</legend>
          <div className="group-colours">
            {groupColours.map((option) => {
              // The group's own colour stays open even if the list contains it. With colour 'blue'
              // and taken ['blue', 'plum'], only plum is disabled.
              const isTaken = option !== colour && taken.includes(option)
              const label = colourLabels[option]
              return (
                <label key={option} className={`g-${option}`}>
                  <input
                    type="radio"
                    name={`colour-${letter}`}
                    checked={option === colour}
                    disabled={isTaken}
                    title={isTaken ? `${label} (used by another group)` : label}
                    aria-label={isTaken ? `${label}, used by another group` : label}
                    onChange={() => onColour(option)}
                  />
                </label>
              )
            })}
          </div>
        </fieldset>
        {children}
        {onRemove && (
          <Button variant="remove" className="justify-self-start" onClick={onRemove}>
            Remove
          </Button>
        )}
      </div>
    </section>
  )
}

interface Choice extends Mark {
  id: string
  /**
   * The button shows just the letter, so the name reaches people through its title and its
   * aria-label.
   */
  name: string
}

interface GroupRowProps {
  purse: Purse
  /** What players see of a character that the DM runs. */
  tag?: string | undefined
  groups: readonly Choice[]
  /**
   * May match none of the groups, and then no button is pressed. That is how a character who is in
   * no group yet looks.
   */
  groupId: string
  onChange: (groupId: string) => void
}

/** One character, and the group it goes with. */
export function GroupRow({ purse, tag, groups, groupId, onChange }: GroupRowProps) {
  // Pressing a letter reports its id even if that one is already pressed, so onChange has to cope
  // with the group the character is in now.
  return (
    <li className="list-line group-row">
      <Person name={purse.name} portrait={purse.portrait} small />
      <span className="name">
        {purse.name} {tag && <Badge>{tag}</Badge>}
      </span>
      <span className="group-letters" role="group" aria-label={`Group for ${purse.name}`}>
        {groups.map(({ id, name, letter, colour }) => (
          <button
            key={id}
            type="button"
            className={`g-${colour}`}
            aria-pressed={id === groupId}
            aria-label={`${name} (group ${letter})`}
            title={name}
            onClick={() => onChange(id)}
          >
            {letter}
          </button>
        ))}
      </span>
    </li>
  )
}

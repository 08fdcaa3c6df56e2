/*
 * Draws the two groups of things that are used up in play, resources and spell slots, each with
 * notches, a spoken count and a way to take one. Neither changes anything itself: a press reports
 * the row's index, and the parent works out the new list. Both are memoized, so they draw again
 * only when a list, a handler or `isEditable` changes.
 */
import { memo } from 'react'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { Button } from '#ui/controls/button.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import type { EditSection } from '../edit/edit-sections.ts'
import { Notches } from '../notches.tsx'

interface StoreProps {
  /**
   * Turns off only the buttons that take one; the links to the editor stay usable.
   */
  isEditable: boolean
  /** Takes one, by its place. */
  onUse: (index: number) => void
  onEdit: (section: EditSection) => void
}

/** One text: of several, only the number that has changed would be read out. */
const remaining = (left: number, max: number) => `${left} of ${max} remaining`

type ResourcesProps = StoreProps & Pick<CharacterSheet, 'resources'>

/** What is left for today. */
export const Resources = memo(function Resources({ resources, isEditable, onUse, onEdit }: ResourcesProps) {
  // Rows are keyed by place, so two resources of the same name don't collide. The button goes off
  // at zero or below, which is what keeps `current` from being pressed under zero.
  return (
    <section aria-labelledby="sheet-resources">
      <div className="play-group">
        <h3 className="caps" id="sheet-resources">
          Resources
        </h3>
        <LinkButton onClick={() => onEdit('combat')}>Manage</LinkButton>
      </div>
      <ul>
        {resources.map(({ name, current, max }, index) => (
          <li key={index} className="play-store">
            <p className="font-semibold">{name}</p>
            <p className="small hint" aria-live="polite">
              {remaining(current, max)}
            </p>
            <Notches left={current} max={max} />
            <Button variant="secondary" disabled={!isEditable || current <= 0} onClick={() => onUse(index)}>
              Use<span className="read-aloud"> {name}</span>
            </Button>
          </li>
        ))}
      </ul>
    </section>
  )
})

type SpellSlotsProps = StoreProps & Pick<CharacterSheet, 'slots'>

export const SpellSlots = memo(function SpellSlots({ slots, isEditable, onUse, onEdit }: SpellSlotsProps) {
  // Adds up what is unused over all levels: 1 of 4 used and 2 of 2 used leave 3 + 0 = 3.
  const left = slots.reduce((sum, { max, used }) => sum + max - used, 0)
  // Rows without slots are skipped while drawing rather than filtered out first, so `index` still
  // fits the parent's list: with level 1 at 0 and level 2 at 2, the only button shown reports 1.
  // The level serves as key and as part of an id, so it must occur once.
  return (
    <section aria-labelledby="sheet-slots">
      <div className="play-group">
        <h3 className="caps" id="sheet-slots">
          Spell slots
        </h3>
        <LinkButton onClick={() => onEdit('spells')}>
          {left} remaining · Manage <span className="arrow">→</span>
        </LinkButton>
      </div>
      <ul className="play-slots">
        {/* A warlock has slots of one level only, and none of those below it. */}
        {slots.map(
          ({ level, max, used }, index) =>
            max > 0 && (
              <li key={level}>
                <button
                  type="button"
                  aria-label={`Use level ${level} slot`}
                  aria-describedby={`sheet-slots-${level}`}
                  disabled={!isEditable || used >= max}
                  onClick={() => onUse(index)}
                >
                  Level {level}
                  <Notches left={max - used} max={max} />
                </button>
                <p id={`sheet-slots-${level}`} className="read-aloud" aria-live="polite">
                  {remaining(max - used, max)}
                </p>
              </li>
            ),
        )}
      </ul>
    </section>
  )
})

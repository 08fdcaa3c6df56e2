import { type KeyboardEvent, memo } from 'react'
import { clsx } from 'clsx'
import { type Combatant, isCharacter } from '#model/records/encounters/combatant.ts'
import { HitPointMeter } from '#ui/hit-point-meter.tsx'
import { Person } from '#ui/icons/person.tsx'
import { CreatureFace } from '../creature-face.tsx'

interface CombatantRowProps {
  elementId: string
  combatant: Combatant
  /** Of a character of the campaign. */
  portrait: string | undefined
  /** What the sheet says beside it, if anything. */
  sheetNote: string
  isActing: boolean
  isOpen: boolean
  onPress: (id: string) => void
}

/** From row to row, and to the next turn: Tab would pass all that stands on the open cards. */
export function walkTurns(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  const part = event.currentTarget.closest('.encounter-part')
  if (!step || !part) return
  const stops = [...part.querySelectorAll<HTMLElement>('.combatant-row, .battle-turns > .btn:last-child')]
  event.preventDefault()
  // Whoever was led to a fighter stands on the whole line.
  const from = stops.findIndex((stop) => stop === event.target || stop.parentElement === event.target)
  stops.at((from + step) % stops.length)?.focus()
}

/** One line of the roster: the place in the order, who it is, what is left of them. Their card may lie under it. */
export const CombatantRow = memo(function CombatantRow(props: CombatantRowProps) {
  const { elementId, combatant, portrait, sheetNote, isActing, isOpen, onPress } = props
  const { id, name, side, initiative, hp, maxHp, ac, conditions } = combatant
  const isAlly = side === 'ally'
  return (
    <li
      id={elementId}
      className={clsx('combatant', isActing && 'is-acting', isOpen && 'is-open', hp === 0 && 'is-down')}
      aria-current={isActing || undefined}
    >
      <button
        type="button"
        className="combatant-row"
        data-tone={isActing ? 'paper' : undefined}
        aria-expanded={isOpen}
        onClick={() => onPress(id)}
      >
        <span className="combatant-order">
          <span
            className={clsx('combatant-side', isAlly && 'combatant-side--ally')}
            role="img"
            aria-label={isAlly ? 'Ally' : 'Enemy'}
          >
            {isAlly ? '◆' : '✕'}
          </span>
          <span className="figure">{initiative ?? '—'}</span>
        </span>
        {portrait !== undefined || isCharacter(combatant) ? (
          <Person name={name} portrait={portrait} />
        ) : (
          <CreatureFace creature={combatant} />
        )}
        <span className="combatant-called">
          <span className="name">{name}</span>
          <span className="meta">
            {hp === 0 ? 'Defeated' : conditions || `AC ${ac}`}
            {sheetNote && ` · ${sheetNote}`}
          </span>
        </span>
        <span className="combatant-hits figure">
          <strong>{hp}</strong> / {maxHp}
          <span className="contents" aria-hidden>
            <HitPointMeter hp={hp} max={maxHp} />
          </span>
        </span>
      </button>
    </li>
  )
})

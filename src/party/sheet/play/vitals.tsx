/*
 * Shows hit points, armour, speed and conditions in one strip, with two buttons that change hit
 * points by one. The figures are themselves buttons that open the matching part of the editor,
 * while the quick taps only report a step of −1 or 1 and leave the arithmetic to the parent. It
 * keeps no state, so a new number appears once the parent passes it in.
 */
import { Heart, Shield, TriangleAlert } from 'lucide-react'
import { memo } from 'react'
import { clsx } from 'clsx'
import { QuietButton } from '#ui/controls/quiet-button.tsx'
import { HeardHitPoints } from '#ui/heard-hit-points.tsx'
import { HitPointMeter } from '#ui/hit-point-meter.tsx'
import type { EditSection } from '../edit/edit-sections.ts'

interface VitalsProps {
  name: string
  hp: number
  maxHp: number
  /**
   * Drawn only above zero, but always counted when deciding whether a hit point can still be lost.
   */
  tempHp: number
  ac: number
  speed: string
  /**
   * An empty text leaves out the whole line of conditions.
   */
  conditions: string
  /**
   * Governs the quick taps and the note beside them. The figures lead to the editor either way.
   */
  isEditable: boolean
  /** Something else waits to be saved: hit points join it. */
  isDirty: boolean
  /** Whether a room takes no change now: it can't be reached, is between sessions, or it is somebody else's turn. */
  isPaused: boolean
  onHitPoints: (by: 1 | -1) => void
  onEdit: (section: EditSection) => void
}

/** What is looked at and pressed all evening: one ruled line that never leaves the view. */
export const Vitals = memo(function Vitals(props: VitalsProps) {
  const { name, hp, maxHp, tempHp, ac, speed, conditions, isEditable, isDirty, isPaused, onHitPoints, onEdit } = props
  // Loss is possible as long as real and temporary points together exceed zero: 0 HP with 3
  // temporary can still go down. Gain looks at real points alone, so 10 of 10 is full whatever the
  // temporary ones are. With a maximum of 0, gain is off too, and the note says to set HP first,
  // even while something is unsaved or paused. Otherwise the promise to save at once is hidden in
  // those two cases by a class, and its element stays in place.
  return (
    <div className="vitals">
      <div className="vital vital--hp">
        <button type="button" onClick={() => onEdit('combat')}>
          <span className="vital-name">
            <Heart className="ico" aria-hidden /> HP
          </span>{' '}
          <span className="vital-figure">
            <strong>{hp}</strong>
            <span>
              {' / '}
              {maxHp}
            </span>
          </span>
          {tempHp > 0 && (
            <span className="vital-temp">
              {' '}
              +{tempHp}
              <span className="phone:read-aloud"> temp</span>
            </span>
          )}
        </button>
        <HitPointMeter hp={hp} max={maxHp} />
      </div>
      <div className="vital">
        <button type="button" onClick={() => onEdit('combat')}>
          <span className="vital-name">
            <Shield className="ico" aria-hidden /> AC
          </span>{' '}
          <span className="vital-figure">
            <strong>{ac}</strong>
          </span>
        </button>
      </div>
      <div className="vital vital--speed">
        <button type="button" onClick={() => onEdit('details')}>
          <span className="vital-name">Speed</span> <span className="vital-figure">{speed}</span>
        </button>
      </div>
      <div className="vital-taps" role="group" aria-label="Quick hit points">
        <QuietButton
          variant="secondary"
          className="tap tap--loss"
          disabled={!isEditable}
          isOff={hp + tempHp <= 0}
          onClick={() => onHitPoints(-1)}
        >
          −1 HP
        </QuietButton>
        <QuietButton
          variant="secondary"
          className="tap tap--gain"
          disabled={!isEditable}
          isOff={hp >= maxHp}
          onClick={() => onHitPoints(1)}
        >
          +1 HP
        </QuietButton>
        {isEditable && (
          <span className={clsx('vital-note', maxHp > 0 && (isDirty || isPaused) && 'invisible')}>
            {maxHp > 0 ? 'Saves at once' : 'Set HP first'}
          </span>
        )}
        <HeardHitPoints name={name} hp={hp} max={maxHp} temporary={tempHp} />
      </div>
      {conditions && (
        <p className="vital-conditions">
          <TriangleAlert className="ico" aria-hidden /> {conditions}
        </p>
      )}
    </div>
  )
})

/*
 * Draws the ability scores in a fixed order, taking each score and optional modifier from
 * functions of the caller, so that it does not depend on how a sheet stores them.
 */
import { Fragment } from 'react'
import { abilityKeys, type AbilityKey } from '#model/records/characters/abilities.ts'
import './import.css'

interface AbilityMarksProps {
  /**
   * An empty text or the number 0 is shown as a dash, but the text '0' is shown as it is.
   */
  score: (ability: AbilityKey) => string | number
  modifier?: (ability: AbilityKey) => string
}

/** The six scores in their boxes; read aloud and copied, they are one line. */
export function AbilityMarks({ score, modifier }: AbilityMarksProps) {
  return (
    <p className="import-marks">
      {abilityKeys.map((ability, index) => (
        <Fragment key={ability}>
          {index > 0 && <span className="read-aloud"> · </span>}
          <span>
            <span className="small hint">{ability.toUpperCase()}</span> <strong>{score(ability) || '–'}</strong>
            {modifier && <span className="small"> {modifier(ability)}</span>}
          </span>
        </Fragment>
      ))}
    </p>
  )
}

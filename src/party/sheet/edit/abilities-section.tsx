/*
 * Shows ability scores, saving throws and skills, each with a button to roll it and fields to edit
 * it. Everything shown is worked out from the open sheet at each render, and nothing is kept here.
 * An edit builds a new record of scores, saves or skills with one entry replaced and hands it to
 * `change`, which brings the new sheet back in. `mayChange` locks the fields of each group
 * separately, while the roll buttons don't depend on it.
 */
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import {
  abilityKeys,
  abilityModifier,
  signedNumber,
  skillAbilities,
  skillNames,
} from '#model/records/characters/abilities.ts'
import type { TrainingEntry } from '#model/records/characters/character-sheet.ts'
import { trainingRanks } from '#model/rules/characters/sheet-changes.ts'
import { trainedBonus } from '#model/rules/characters/trained-bonus.ts'
import { Select } from '#ui/controls/select.tsx'
import { SheetRoll } from '../sheet-roll.tsx'
import { EditGroup } from './edit-group.tsx'
import { SheetNumber } from './sheet-fields.tsx'

/**
 * Stands in for a skill the sheet has no entry for. It is shared and must not be altered; the
 * first edit spreads it into a new entry, so choosing rank 1 stores `{ rank: 1, extra: 0 }`.
 */
const untrained: TrainingEntry = { rank: 0, extra: 0 }

export function AbilitiesSection({ open }: { open: OpenSheet }) {
  const { sheet, change, mayChange } = open
  // Each edit below spreads the whole record before replacing one entry. Without that, the record
  // handed to `change` would hold the edited entry alone.
  const { scores, saves, skills } = sheet
  // Uses the same bonus as the roll for Perception, training and extra included. A bonus of 3
  // gives a passive value of 13.
  const perception = trainedBonus(sheet, skills.Perception ?? untrained, 'wis')
  return (
    <div className="edit-groups">
      <EditGroup title="Abilities">
        <ul className="edit-scores">
          {abilityKeys.map((ability) => {
            const name = ability.toUpperCase()
            return (
              <li key={ability}>
                <SheetNumber
                  label={name}
                  min={1}
                  max={30}
                  value={scores[ability]}
                  disabled={!mayChange('scores')}
                  onChange={(score) => change({ scores: { ...scores, [ability]: score } })}
                />
                <SheetRoll
                  kind="ability"
                  of={ability}
                  label={`Roll ${name} ${signedNumber(abilityModifier(scores[ability]))}`}
                />
              </li>
            )
          })}
        </ul>
      </EditGroup>
      <EditGroup title="Saving throws">
        <ul className="edit-trainings">
          {abilityKeys.map((ability) => (
            <li key={ability} className="edit-training">
              <SheetRoll
                isLine
                kind="save"
                of={ability}
                label={`${ability.toUpperCase()} ${signedNumber(trainedBonus(sheet, saves[ability], ability))}`}
              />
              <TrainingFields
                name={ability.toUpperCase()}
                ranks={trainingRanks.slice(0, 2)}
                training={saves[ability]}
                disabled={!mayChange('saves')}
                onChange={(training) => change({ saves: { ...saves, [ability]: training } })}
              />
            </li>
          ))}
        </ul>
      </EditGroup>
      <EditGroup title="Skills">
        <p className="small hint">Training adds proficiency; the final field is an extra bonus.</p>
        <ul className="edit-trainings">
          {skillNames.map((skill) => {
            // The same fallback feeds both the label and the fields, so a skill without an entry
            // shows the bonus its fields stand for.
            const training = skills[skill] ?? untrained
            return (
              <li key={skill} className="edit-training">
                <SheetRoll
                  isLine
                  kind="skill"
                  of={skill}
                  label={`${skill} ${signedNumber(trainedBonus(sheet, training, skillAbilities[skill]))}`}
                />
                <TrainingFields
                  name={skill}
                  ranks={trainingRanks}
                  training={training}
                  disabled={!mayChange('skills')}
                  onChange={(next) => change({ skills: { ...skills, [skill]: next } })}
                />
              </li>
            )
          })}
        </ul>
        <p>
          Passive Perception: <strong>{10 + perception}</strong>
        </p>
      </EditGroup>
    </div>
  )
}

interface TrainingFieldsProps {
  name: string
  /** What each rank is called, from 0 on. */
  ranks: readonly string[]
  /**
   * The whole entry is passed, because each of the two fields changes one part and has to keep the
   * other.
   */
  training: TrainingEntry
  disabled: boolean
  onChange: (training: TrainingEntry) => void
}

/**
 * The stored rank is the position in `ranks`, so the order of those names must not change. Saving
 * throws pass only the first two, which limits the choice there to 0 and 1, while skills offer the
 * full list.
 */
function TrainingFields({ name, ranks, training, disabled, onChange }: TrainingFieldsProps) {
  return (
    <>
      <Select
        aria-label={`${name} proficiency`}
        options={ranks.map((rank, index) => ({ value: index, label: rank }))}
        value={training.rank}
        disabled={disabled}
        onChange={(rank) => onChange({ ...training, rank })}
      />
      <SheetNumber
        bare
        label={`${name} extra bonus`}
        min={-100}
        max={100}
        value={training.extra}
        disabled={disabled}
        onChange={(extra) => onChange({ ...training, extra })}
      />
    </>
  )
}

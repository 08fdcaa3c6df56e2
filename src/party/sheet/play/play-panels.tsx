/*
 * Draws the play view's panels for actions, spells and skills, turning sheet values into labelled
 * roll buttons. Each panel is memoised and holds no state; what it shows comes from its props.
 * Attacks and spells are named to SheetRoll by their position in the sheet's own list, so that
 * position has to survive any sorting or filtering. Saves and skills are named by their key
 * instead, with the bonus worked out here for the label.
 */
import { memo } from 'react'
import { abilityKeys, signedNumber, skillAbilities, skillNames } from '#model/records/characters/abilities.ts'
import type { CharacterSheet, SheetSpell } from '#model/records/characters/character-sheet.ts'
import { trainedBonus } from '#model/rules/characters/trained-bonus.ts'
import { spellAbilityFromClasses } from '#model/rules/sheet-import/sheet-from-reading.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { SheetRoll } from '../sheet-roll.tsx'

interface ListPanelProps {
  /** Whoever looks may add to the list. */
  mayAdd: boolean
}

interface ActionsPanelProps extends ListPanelProps, Pick<CharacterSheet, 'attacks'> {
  /**
   * The finished bonus, not the die result; the panel only puts a sign to it.
   */
  initiative: number
  /** At no hit points, death saves are all that is left to do. */
  isDown: boolean
}

/**
 * memo compares props shallowly, so an attacks array changed in place would not be drawn again; a
 * change needs a new array. The position in that array is both the React key and what the attack
 * and damage rolls refer to.
 */
export const ActionsPanel = memo(function ActionsPanel({ attacks, initiative, isDown, mayAdd }: ActionsPanelProps) {
  return (
    <>
      {isDown && <SheetRoll kind="death" label="Roll death saving throw" />}
      <SheetRoll isLine kind="initiative" label={`Initiative ${signedNumber(initiative)}`} />
      {attacks.length === 0 && (
        <p className="small hint mt-3">
          {mayAdd ? (
            <>
              Add your attacks in Edit sheet <span className="arrow">→</span> Combat.
            </>
          ) : (
            'No attacks on this sheet yet.'
          )}
        </p>
      )}
      <ul>
        {attacks.map(({ name, bonus, damage, notes }, index) => (
          <li key={index} className="play-attack">
            <div className="play-entry">
              <FantasyIcon entry={{ name, category: 'weapon' }} size={40} />
              <div>
                <p className="font-semibold">{name}</p>
                <p>
                  <strong>{signedNumber(bonus)}</strong> to hit · <strong>{damage}</strong>
                </p>
                {notes && <p className="small hint">{notes}</p>}
              </div>
            </div>
            <SheetRoll kind="attack" of={index} label={`Roll ${name} attack`} />
            <SheetRoll kind="damage" of={index} label={`Roll ${name} damage`} />
          </li>
        ))}
      </ul>
    </>
  )
})

interface SpellsPanelProps extends ListPanelProps, Pick<CharacterSheet, 'spells' | 'spellAbility' | 'classes'> {
  /**
   * Attack bonus and save DC come in already worked out. The panel doesn't derive them from
   * spellAbility, which it uses for the hint beside the DC.
   */
  attack: number
  saveDc: number
}

export const SpellsPanel = memo(function SpellsPanel(props: SpellsPanelProps) {
  const { spells, spellAbility, classes, attack, saveDc, mayAdd } = props
  // An empty list ends here, so the spell attack and save DC aren't shown for a character without
  // spells.
  if (spells.length === 0)
    return (
      <p className="small hint mt-3">
        {mayAdd ? (
          <>
            Add or import spells in Edit sheet <span className="arrow">→</span> Spells.
          </>
        ) : (
          'No spells on this sheet yet.'
        )}
      </p>
    )
  // The position is noted before sorting, because rolls refer to the sheet's order. Levels 2, 0, 1
  // come out as 0, 1, 2 with the positions 1, 2, 0. toSorted returns a copy, leaving the sheet's
  // array as it was, and spells of equal level keep their order.
  const byLevel = spells.map((spell, index) => ({ ...spell, index })).toSorted((a, b) => a.level - b.level)
  // A cleric prepares some of forty; a sorcerer knows a few, and ticks none.
  const isChosen = spells.some(({ level, prepared }) => level > 0 && prepared)
  // With one levelled spell ticked, the other levelled ones move to the closed list, while
  // cantrips stay in view. With none ticked, all spells stay. A ticked cantrip doesn't count as a
  // choice, since isChosen asks for a level above 0.
  const isAtHand = ({ level, prepared }: SheetSpell) => !isChosen || level === 0 || prepared
  const others = byLevel.filter((spell) => !isAtHand(spell))
  // Nobody may have chosen one yet: a new sheet has Intelligence.
  const usual = spellAbilityFromClasses(classes) ?? spellAbility
  return (
    <>
      <SheetRoll isLine kind="spellAttack" label={`Spell attack ${signedNumber(attack)}`} />
      <p className="play-dc">
        Spell save DC: <strong>{saveDc}</strong>{' '}
        <span className="small hint">
          {spellAbility.toUpperCase()}
          {usual !== spellAbility && `, though the class usually casts with ${usual.toUpperCase()}`}
        </span>
      </p>
      <SpellList spells={byLevel.filter(isAtHand)} />
      {others.length > 0 && (
        <Disclosure summary={`Not prepared · ${others.length}`}>
          <SpellList spells={others} />
        </Disclosure>
      )}
    </>
  )
})

/**
 * Gets a part of the spells, so the place within this list is not the spell's place on the sheet.
 * The key and the roll both use the index carried along, and a roll button appears only for a
 * spell with a formula.
 */
function SpellList({ spells }: { spells: readonly (SheetSpell & { index: number })[] }) {
  return (
    <ul>
      {spells.map(({ name, level, prepared, description, formula, source, index }) => (
        <li key={index} className="play-spell">
          <div className="play-entry">
            <FantasyIcon entry={{ kind: 'spells', name, source }} size={40} />
            <div>
              <p className="font-semibold">{name}</p>
              <p className="small hint">
                {level === 0 ? 'Cantrip' : `Level ${level} · ${prepared ? 'Prepared' : 'Not prepared'}`}
              </p>
              {description && (
                <Disclosure variant="inline" summary="Spell description">
                  <p className="small whitespace-pre-line">{description}</p>
                </Disclosure>
              )}
            </div>
          </div>
          {formula && <SheetRoll kind="spell" of={index} label={`Roll ${name}`} />}
        </li>
      ))}
    </ul>
  )
}

/**
 * These four fields are also what trainedBonus gets to work with, as the whole props object is
 * passed on to it.
 */
type SkillsPanelProps = Pick<CharacterSheet, 'scores' | 'proficiency' | 'saves' | 'skills'>

/** Saving throws come first: the DM asks for them in the middle of a fight. */
export const SkillsPanel = memo(function SkillsPanel(sheet: SkillsPanelProps) {
  return (
    <>
      <div className="play-saves">
        {abilityKeys.map((ability) => {
          // The sign goes into the label, so a dexterity bonus of 3 reads 'DEX save +3'.
          const bonus = signedNumber(trainedBonus(sheet, sheet.saves[ability], ability))
          return (
            <SheetRoll key={ability} isLine kind="save" of={ability} label={`${ability.toUpperCase()} save ${bonus}`} />
          )
        })}
      </div>
      <div className="play-skills">
        {skillNames.map((skill) => {
          // A skill the sheet has no entry for counts as untrained with nothing extra, so each
          // name in skillNames still gets a button and a bonus.
          const training = sheet.skills[skill] ?? { rank: 0, extra: 0 }
          // skillAbilities gives the ability a skill leans on; a save uses its own ability
          // directly, but goes through the same calculation.
          const bonus = trainedBonus(sheet, training, skillAbilities[skill])
          return <SheetRoll key={skill} isLine kind="skill" of={skill} label={`${skill} ${signedNumber(bonus)}`} />
        })}
      </div>
    </>
  )
})

/*
 * Turns a character sheet into a static page for printing. `Paper` works out the texts and
 * numbers, and small helpers lay them out as facts, bonuses, lists and paragraphs. Bonuses come
 * from the same rule functions as the play view uses, so paper and screen agree. Parts with
 * nothing in them are mostly left out by the helpers themselves, which is why `Paper` passes them
 * on without checking.
 */
import type { ReactNode } from 'react'
import { formatCoins } from '#model/base/money/money-text.ts'
import {
  abilityKeys,
  abilityModifier,
  signedNumber,
  skillAbilities,
  skillNames,
} from '#model/records/characters/abilities.ts'
import type { CharacterSheet, SheetSpell, TrainingEntry } from '#model/records/characters/character-sheet.ts'
import { initiativeBonus, spellNumbers, trainedBonus } from '#model/rules/characters/trained-bonus.ts'
import { importedNote, unreadSpell } from '#model/rules/sheet-import/sheet-lists.ts'
import { PrintedPage } from '#ui/printed-page.tsx'
import './printed-sheet.css'

/** The whole sheet on paper. */
export function PrintedSheet({ sheet }: { sheet: CharacterSheet }) {
  return (
    <PrintedPage>
      <Paper sheet={sheet} />
    </PrintedPage>
  )
}

/**
 * Stands in for a skill that has no entry in the sheet, so that its bonus can be worked out like
 * the others.
 */
const untrained: TrainingEntry = { rank: 0, extra: 0 }

function Paper({ sheet }: { sheet: CharacterSheet }) {
  const { scores, saves, skills, attacks, resources, slots, equipment } = sheet
  const { name, level, species, classes, background, features, description, notes } = sheet
  // Serves both the list of skills and Passive Perception, which is 10 plus this bonus: a
  // Perception of +5 prints 15.
  const skillBonus = (skill: (typeof skillNames)[number]) =>
    trainedBonus(sheet, skills[skill] ?? untrained, skillAbilities[skill])
  // Experience falls back to an empty text, which `Facts` drops, while an earned 0 is printed. The
  // equipment list begins with the coins and so appears even for somebody who carries nothing. A
  // single item goes without its count, three become “Torch × 3”. Item notes that begin with the
  // import's own note are left out, as are blank ones.
  return (
    <>
      <h1 className="title">{name}</h1>
      <p>{[`Level ${level}`, ...whoTheyAre(species, classes, background)].join(' · ')}</p>
      <ul className="printed-scores">
        {abilityKeys.map((ability) => (
          <li key={ability}>
            {ability.toUpperCase()} <strong>{scores[ability]}</strong> {signedNumber(abilityModifier(scores[ability]))}
          </li>
        ))}
      </ul>
      <Facts
        facts={[
          ['HP', `${sheet.hp} / ${sheet.maxHp}${sheet.tempHp > 0 ? ` +${sheet.tempHp} temp` : ''}`],
          ['AC', sheet.ac],
          ['Speed', sheet.speed],
          ['Initiative', signedNumber(initiativeBonus(sheet))],
          ['Proficiency', signedNumber(sheet.proficiency)],
          ['Hit dice', sheet.hitDice],
          ['Passive Perception', 10 + skillBonus('Perception')],
          ['Experience', sheet.xp ?? ''],
          ['Conditions', sheet.conditions],
        ]}
      />
      <div className="printed-parts">
        <Part title="Saving throws">
          <Bonuses
            bonuses={abilityKeys.map((ability) => [
              ability.toUpperCase(),
              trainedBonus(sheet, saves[ability], ability),
              saves[ability].rank,
            ])}
          />
        </Part>
        <Part title="Skills">
          <Bonuses bonuses={skillNames.map((skill) => [skill, skillBonus(skill), skills[skill]?.rank ?? 0])} />
        </Part>
        <List
          title="Attacks"
          lines={attacks.map(({ name, bonus, damage }) =>
            [name, `${signedNumber(bonus)} to hit`, damage].filter(Boolean).join(' · '),
          )}
          texts={attacks.map(({ notes }) => notes)}
        />
        <List
          title="Resources"
          lines={resources.map(
            ({ name, current, max, recovery }) =>
              `${name} · ${current} of ${max}${recovery === 'manual' ? '' : ` · ${recovery} rest`}`,
          )}
        />
        <Spells sheet={sheet} />
        <List
          title="Spell slots"
          lines={slots.map((slot) => `Level ${slot.level} · ${slot.max - slot.used} of ${slot.max}`)}
        />
        <List
          title="Equipment"
          lines={[
            `Coins: ${formatCoins(sheet.coins)}`,
            ...equipment.map((item) => (item.quantity === 1 ? item.name : `${item.name} × ${item.quantity}`)),
          ]}
        />
        <List
          title="Item notes"
          lines={equipment
            .filter(({ notes }) => notes.trim() && !notes.startsWith(importedNote))
            .map(({ name, notes }) => `${name}: ${notes.trim()}`)}
        />
        <Text title="Features" text={features} />
        <Text title="Description" text={description} />
        <Text title="Notes" text={notes} />
      </div>
    </>
  )
}

/** Whatever is missing before another one has its place, or nobody could tell a class from a species. */
function whoTheyAre(...told: readonly string[]): string[] {
  // Cuts after the last text that is there, then fills the gaps before it: “Elf”, nothing, “Sage”
  // gives “Elf · — · Sage”, but “Elf” alone stays “Elf”. With nothing told, `findLastIndex` gives
  // −1 and the list is empty, so only the level is printed.
  return told.slice(0, told.findLastIndex(Boolean) + 1).map((text) => text || '—')
}

/**
 * Only an empty text counts as missing. A test for truthiness would also drop an armour class or
 * experience of 0.
 */
function Facts({ facts }: { facts: readonly (readonly [label: string, value: string | number])[] }) {
  return (
    <dl className="printed-facts">
      {facts
        .filter(([, value]) => value !== '')
        .map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt> <dd>{value}</dd>
          </div>
        ))}
    </dl>
  )
}

function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2 className="subheading">{title}</h2>
      {children}
    </section>
  )
}

/** A mark for each time that the proficiency counts. */
function Bonuses({ bonuses }: { bonuses: readonly (readonly [name: string, bonus: number, rank: number])[] }) {
  // Rank 2 prints two marks, rank 0 none. A rank below zero would throw in `repeat`.
  return (
    <ul className="printed-bonuses">
      {bonuses.map(([name, bonus, rank]) => (
        <li key={name}>
          {name} {'●'.repeat(rank)} <strong>{signedNumber(bonus)}</strong>
        </li>
      ))}
    </ul>
  )
}

function Spells({ sheet }: { sheet: CharacterSheet }) {
  const { spells, spellAbility } = sheet
  // Without spells, the line with spell attack and save DC goes too. Spell slots are a list of
  // their own in `Paper` and don't depend on this.
  if (spells.length === 0) return null
  const { attack, saveDc } = spellNumbers(sheet)
  // Sorts a copy, since the array belongs to the sheet. Spells of the same level keep the order
  // they have there.
  const byLevel = spells.toSorted((a, b) => a.level - b.level)
  // Parts that are false or empty fall out before joining: an unprepared level 0 spell without a
  // formula reads “Light · Cantrip”.
  const line = ({ name, level, prepared, formula }: SheetSpell) =>
    [name, level === 0 ? 'Cantrip' : `Level ${level}`, prepared && 'Prepared', formula].filter(Boolean).join(' · ')
  // `List` pairs lines and texts by index. The empty first text belongs to the line of spell
  // numbers; without it, each description would stand under the spell before its own. The
  // placeholder for an unread spell is blanked, so it isn't printed as a description.
  return (
    <List
      title="Spells"
      lines={[
        `Spell attack ${signedNumber(attack)} · Spell save DC ${saveDc} · ${spellAbility.toUpperCase()}`,
        ...byLevel.map(line),
      ]}
      texts={['', ...byLevel.map(({ description }) => (description === unreadSpell ? '' : description))]}
    />
  )
}

interface ListProps {
  title: string
  lines: readonly string[]
  /** What there is to say about each of them. */
  texts?: readonly string[]
}

function List({ title, lines, texts = [] }: ListProps) {
  // Compares the length instead of using it as the condition, because React would print a bare 0.
  // Texts may be fewer than lines or absent: a line without one stands alone.
  return (
    lines.length > 0 && (
      <Part title={title}>
        <ul>
          {lines.map((line, index) => (
            <li key={index}>
              {line}
              {texts[index]?.trim() && <p className="hint whitespace-pre-line">{texts[index]}</p>}
            </li>
          ))}
        </ul>
      </Part>
    )
  )
}

function Text({ title, text }: { title: string; text: string }) {
  // Trimming only decides whether there is anything to print. The text itself goes out untouched,
  // with its line breaks kept by the class.
  return (
    text.trim() && (
      <Part title={title}>
        <p className="whitespace-pre-line">{text}</p>
      </Part>
    )
  )
}

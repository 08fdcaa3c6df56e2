import { groupBy } from '#model/base/group-by.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { PrintedPage } from '#ui/printed-page.tsx'
import './printed-encounter.css'

/** The whole encounter on paper: the screen has what each creature can do folded, and beside the order or not at all. */
export function PrintedEncounter({ encounter }: { encounter: Encounter }) {
  return (
    <PrintedPage>
      <Paper encounter={encounter} />
    </PrintedPage>
  )
}

function Paper({ encounter: { name, notes, combatants } }: { encounter: Encounter }) {
  const able = combatants.filter((combatant) => combatant.notes.trim())
  return (
    <>
      <h1 className="title">{name}</h1>
      <p className="whitespace-pre-line">{notes}</p>
      <ol className="printed-order">
        {combatants.map((combatant) => (
          <li key={combatant.id}>
            <strong>{combatant.name}</strong> {figuresOf(combatant)}
          </li>
        ))}
      </ol>
      {/* Ten goblins can all do the same. */}
      {Array.from(
        groupBy(able, ({ notes }) => notes),
        ([text, those]) => (
          <section key={text} className="printed-creature">
            <h2 className="subheading">{those.map(({ name }) => name).join(', ')}</h2>
            <p className="whitespace-pre-line">{text}</p>
          </section>
        ),
      )}
    </>
  )
}

function figuresOf({ initiative, initiativeBonus, ac, hp, maxHp, conditions }: Combatant): string {
  const turn = initiative === null ? signedNumber(initiativeBonus) : initiative
  return [`Initiative ${turn}`, `AC ${ac}`, `HP ${hp} / ${maxHp}`, conditions].filter(Boolean).join(' · ')
}

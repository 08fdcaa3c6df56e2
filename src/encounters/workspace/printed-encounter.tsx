/*
 * Lays out an encounter for paper: name and notes, the combatants in their stored order with their
 * figures, what they can do, and the treasure. Small helpers turn a combatant or a piece of loot
 * into one line, leaving out parts that say nothing.
 */
import { groupBy } from '#model/base/group-by.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCoins, formatCopper, formatCount } from '#model/base/money/money-text.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import type { EncounterLoot } from '#model/records/encounters/encounter-loot.ts'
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

function Paper({ encounter: { name, notes, combatants, coins, loot, tables } }: { encounter: Encounter }) {
  // Notes of mere blanks would print a heading with nothing below it.
  const able = combatants.filter((combatant) => combatant.notes.trim())
  // Coins, loot and tables become plain lines of one list. A table takes a single line with its
  // possible results parted by slashes, whether or not one is selected.
  const treasure = [
    ...(coinsToCopper(coins) > 0 ? [formatCoins(coins)] : []),
    ...loot.map(lootLine),
    ...tables.map(({ name, entries }) => `${name}: ${entries.map(({ loot }) => lootLine(loot)).join(' / ')}`),
  ]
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
      {treasure.length > 0 && (
        <section>
          <h2 className="subheading">Loot</h2>
          <ul className="whitespace-pre-line">
            {treasure.map((line, index) => (
              <li key={index}>{line}</li>
            ))}
          </ul>
        </section>
      )}
    </>
  )
}

/**
 * Three of a thing read “name × 3 · price each”; a single one has neither the count nor “each”.
 */
function lootLine({ name, quantity, unitCopper, notes }: EncounterLoot): string {
  // Without a price this is false, and the filter below drops it.
  const value = unitCopper > 0 && `${formatCopper(unitCopper)}${quantity === 1 ? '' : ' each'}`
  return [quantity === 1 ? name : `${name} × ${quantity}`, value, notes.trim()].filter(Boolean).join(' · ')
}

function figuresOf({ initiative, initiativeBonus, ac, hp, maxHp, xp, conditions }: Combatant): string {
  // Null means not rolled yet, so the signed bonus is printed for the table to roll with. A rolled
  // 0 is still printed as 0.
  const turn = initiative === null ? signedNumber(initiativeBonus) : initiative
  return [`Initiative ${turn}`, `AC ${ac}`, `HP ${hp} / ${maxHp}`, xp > 0 && `${formatCount(xp)} XP`, conditions]
    .filter(Boolean)
    .join(' · ')
}

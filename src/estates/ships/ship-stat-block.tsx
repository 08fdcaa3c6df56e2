/*
 * Lays out a ship's stats as text and a table of its components. Everything comes from the
 * vessel's stats except the number of characters aboard, which is counted from the fleet in the
 * ledger. The block only shows values and changes none.
 */
import type { CSSProperties } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { abilityModifier, signedNumber } from '#model/records/characters/abilities.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'

/** What a ship can do and bear, for a fight as for a voyage. */
export function ShipStatBlock({ vessel: { propertyId, stats } }: { vessel: Vessel }) {
  // Counts as nobody aboard until the ledger has been read.
  const aboard =
    useLedgerValue(({ journal }) => readFleet(journal.fleet).aboard.filter((one) => one.propertyId === propertyId)) ??
    []
  // Each text brings its own leading dot, since it follows the dimensions on the same line: a
  // strength of 14 starts " · STR 14 (".
  const abilities = (['str', 'dex', 'con'] as const).map(
    (key) => ` · ${key.toUpperCase()} ${stats[key]} (${signedNumber(abilityModifier(stats[key]))})`,
  )
  // The first line of text and the table need no ledger. A component is marked as out only at
  // exactly 0 hit points. Its bar is filled by share, so 175 of 200 gives 87.5%, and is hidden
  // from screen readers because the numbers stand beside it.
  return (
    <div className="stat-block work-wide">
      <div>
        <p>
          <strong>{stats.dimensions}</strong>
          {abilities}
        </p>
        <p>
          Speed {stats.speedFeet} ft · travel {stats.milesPerDay} miles/day · minimum crew {stats.minimumCrew} ·
          characters aboard {aboard.length}/{stats.passengers}
        </p>
        {stats.defenses && <p className="say">{stats.defenses}</p>}
        {stats.actions && <p className="say">{stats.actions}</p>}
      </div>
      <table>
        <thead>
          <tr>
            {['Component', 'AC', 'HP', 'Threshold'].map((name) => (
              <th key={name} scope="col">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {stats.components.map(({ id, name, ac, hp, maxHp, threshold }) => (
            <tr key={id} className={hp === 0 ? 'is-out' : undefined}>
              <th scope="row">{name}</th>
              <td>{ac}</td>
              <td>
                {hp}/{maxHp}
                <i aria-hidden style={{ '--at': `${(100 * hp) / maxHp}%` } as CSSProperties} />
              </td>
              <td>{threshold}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <p className="say">
        Damage below a component’s threshold causes no HP loss. Damage meeting the threshold applies in full.
      </p>
    </div>
  )
}

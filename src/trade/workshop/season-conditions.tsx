/*
 * Sets the realm's conditions side by side as they were before a season, as proposed and, once
 * decided, as applied. A fixed list of fields drives the rows, and SeasonFigure draws the values
 * of each.
 */
import type { RealmConditions } from '#model/records/realm.ts'
import { seasonName } from '#model/rules/prices/realm-conditions.ts'
import { SeasonFigure, type SeasonValues } from './season-values.tsx'

/**
 * The order here is the order shown. The season is kept as a number, so it alone is turned into a
 * name below.
 */
const conditions = [
  ['season', 'Season'],
  ['inflation', 'Inflation'],
  ['scarcity', 'Scarcity'],
  ['gpDollars', 'GP dollar value'],
  ['shortage', 'Shortage'],
  ['war', 'War'],
  ['plague', 'Plague'],
  ['roads', 'Roads'],
] as const

/** How the realm stands before a season and after it. */
export function SeasonConditions({ realms }: { realms: SeasonValues<RealmConditions> }) {
  const { before, proposed } = realms
  // The key decides, not its value: with "applied: undefined" the heading still names applied, and
  // each figure is told that its value is missing.
  const isDecided = 'applied' in realms
  return (
    <section className="season-conditions">
      <h4 className="caps">Seasonal conditions · {isDecided ? 'before, proposed and applied' : 'before, proposed'}</h4>
      <dl>
        {conditions.map(([field, label]) => (
          <div key={field}>
            <dt>{label}</dt>
            <dd>
              <SeasonFigure
                values={{
                  before: before?.[field],
                  proposed: proposed?.[field],
                  ...(isDecided && { applied: realms.applied?.[field] }),
                }}
              >
                {(value) => (field === 'season' ? seasonName(value) : value)}
              </SeasonFigure>
            </dd>
          </div>
        ))}
      </dl>
      {!before && <p className="small hint">Before: Values not recorded.</p>}
    </section>
  )
}

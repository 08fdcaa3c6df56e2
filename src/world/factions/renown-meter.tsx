import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { type FactionTier, maxRenown, minRenown } from '#model/records/factions/faction.ts'
import { factionTierFor } from '#model/rules/factions/party-standing.ts'

interface RenownMeterProps {
  tiers: readonly FactionTier[]
  /** Players aren't told the party's: only its tier. */
  score?: number | undefined
  tierId?: string
  label: string
  /** Follows the renown. */
  detail?: string
  /** Whose renown it is. */
  face?: ReactNode
}

const share = (renown: number) => `${((renown - minRenown) * 100) / (maxRenown - minRenown)}%`

/** Where somebody stands on a faction's ladder: its tiers are ruled columns, which run on through a list of meters. */
export function RenownMeter({ tiers, score, tierId, label, detail, face }: RenownMeterProps) {
  const told = score === undefined ? tiers.find(({ id }) => id === tierId) : undefined
  const current = told ?? factionTierFor(tiers, score ?? 0)
  const valueText = score === undefined ? current.name : `${current.name}, ${score}`
  return (
    <div className="renown">
      {face}
      <p className="renown-head">
        <span className="renown-label">{label}</span>{' '}
        <span className="small hint figure">
          {valueText}
          {detail && ` · ${detail}`}
        </span>
      </p>
      <div
        role="meter"
        aria-label={label}
        aria-valuemin={minRenown}
        aria-valuemax={maxRenown}
        // A meter must have a value: without a score, the tier's own start tells nothing more than its name.
        aria-valuenow={score ?? current.min}
        aria-valuetext={valueText}
        className="renown-bar"
      >
        {tiers.map((tier, place) => (
          <span
            key={tier.id}
            title={tier.name}
            className={clsx('renown-band', tier === current && 'is-current')}
            style={{ flexGrow: (tiers[place + 1]?.min ?? maxRenown) - tier.min }}
          />
        ))}
        {score !== undefined && <span className="renown-mark" style={{ left: share(score) }} />}
      </div>
      <p className="renown-ends small hint">
        <span>{tiers[0]?.name}</span> <span>{tiers.at(-1)?.name}</span>
      </p>
    </div>
  )
}

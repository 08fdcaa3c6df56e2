import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { type FactionTier, maxRenown, minRenown } from '#model/records/factions/faction.ts'
import { factionTierFor, renownText } from '#model/rules/factions/party-standing.ts'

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

/** "Liked, 160"; without a score the tier alone. */
export const standingText = ({ name }: FactionTier, score: number | undefined) =>
  score === undefined ? name : `${name}, ${renownText(score)}`

interface RenownBarProps {
  tiers: readonly FactionTier[]
  current: FactionTier
  score?: number | undefined
}

/** A faction's ladder: its tiers are ruled columns, which run on through a list. */
export function RenownBar({ tiers, current, score }: RenownBarProps) {
  return (
    <span className="faction-ladder" aria-hidden>
      {tiers.map((tier, place) => (
        <span
          key={tier.id}
          title={tier.name}
          className={clsx('faction-step', tier === current && 'is-current')}
          style={{ flexGrow: (tiers[place + 1]?.min ?? maxRenown) - tier.min }}
        />
      ))}
      {score !== undefined && <span className="faction-mark" style={{ left: share(score) }} />}
    </span>
  )
}

/** Where somebody stands on a faction's ladder. */
export function RenownMeter({ tiers, score, tierId, label, detail, face }: RenownMeterProps) {
  const told = score === undefined ? tiers.find(({ id }) => id === tierId) : undefined
  const current = told ?? factionTierFor(tiers, score ?? 0)
  return (
    <li className="faction-standing">
      {face}
      <p className="faction-text">
        <span className="faction-name">{label}</span>{' '}
        <span className="small hint figure">
          {standingText(current, score)}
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
        aria-valuetext={score === undefined ? current.name : `${current.name}, ${score}`}
      >
        <RenownBar tiers={tiers} current={current} score={score} />
      </div>
    </li>
  )
}

/** Names the ladder's ends, below the last who stands on it. */
export function LadderEnds({ tiers }: { tiers: readonly FactionTier[] }) {
  return (
    <p className="faction-ends small hint" aria-hidden>
      <span>{tiers[0]?.name}</span> <span>{tiers.at(-1)?.name}</span>
    </p>
  )
}

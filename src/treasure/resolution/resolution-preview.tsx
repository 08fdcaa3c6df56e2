/*
 * Shows the DM what a resolution plan would do before it is confirmed: a row for each lot with its
 * winners or open rolls, and the quantities that move or stay. The plan is taken as given and
 * nothing is awarded here. With Pen & Paper, totals typed into a row go back into the choices,
 * from which the next plan and its missing rolls are read. A tie can therefore make further fields
 * appear as the DM types.
 */
import { Check } from 'lucide-react'
import { clsx } from 'clsx'
import { countOf, firstName } from '#model/base/text.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { lootClaimLabels } from '#model/rules/treasure/pool-lots.ts'
import type { PlannedLot, ResolutionPlan } from '#model/rules/treasure/resolution/plan-resolution.ts'
import { NumberText } from '#ui/controls/number-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { Person } from '#ui/icons/person.tsx'
import { RollTally } from '../pool/pool-history.tsx'
import { purseNameOr, shortPurseName } from '../pool/pool-texts.ts'
import { FavourComparison } from './favour.tsx'
import { d100, type Resolution, totalKey } from './use-resolution.ts'

interface ResolutionPreviewProps {
  table: CampaignTable
  resolution: Resolution
  plan: ResolutionPlan
}

/** What would come of it: who gets what, and what is still to be rolled. */
export function ResolutionPreview({ table, resolution, plan }: ResolutionPreviewProps) {
  const { isByHand } = resolution
  const units = plan.lots.reduce((sum, { quantity }) => sum + quantity, 0)
  const pool = plan.lots.reduce((sum, { poolQuantity }) => sum + poolQuantity, 0)
  // Three figures come from the plan and none is worked out from the others: a lot with
  // poolQuantity 5, quantity 3 and kept 2 reads as 5 items in the pool, "Moving 3 · staying 2".
  const kept = plan.lots.reduce((sum, lot) => sum + lot.kept, 0)
  // False for Pen & Paper, where the dice are entered before confirming instead of being thrown by
  // it.
  const isPending = !isByHand && plan.lots.some(({ needsRolls }) => needsRolls)
  return (
    <section aria-label="Resolution preview">
      <header className="resolve-head">
        <h3 className="caps">Preview{isByHand && ' · Pen & Paper'}</h3>
        <span>
          {countOf(units, 'item')}
          {isPending && ' · rolls happen when you confirm'}
        </span>
      </header>
      <ul>
        {plan.lots.map((lot) => (
          <PreviewRow key={lot.holdingId} table={table} resolution={resolution} lot={lot} />
        ))}
      </ul>
      <p className="resolve-moving">
        <span>Pool: {countOf(pool, 'item')} in the selected lots.</span>
        <strong>
          Moving {units}
          {kept > 0 && ` · staying ${kept}`} <Check className="ico" aria-hidden />
        </strong>
      </p>
    </section>
  )
}

interface PreviewRowProps {
  table: CampaignTable
  resolution: Resolution
  lot: PlannedLot
}

function PreviewRow({ table, resolution, lot }: PreviewRowProps) {
  const { isByHand, favour, plain, choices } = resolution
  const { holdingId, name, quantity, tier, awards, needsRolls } = lot
  // Just the claimants in the tier that decides the lot. Where Need decides, Greed claimants get
  // neither a name in this row nor a dice field.
  const claimants = lot.claims.filter(({ choice }) => choice === tier).map(({ purseId }) => purseId)
  const nameOf = (purseId: string) => shortPurseName(table, purseId)
  // Awards without dice under the random method, which is explained so that a missing roll doesn't
  // look like an oversight. The wording is "one" if each award is a single unit, else "the same
  // number".
  const isSame = choices.method === 'random' && awards.length > 0 && !needsRolls
  // Winners take precedence over "roll", because a lot decided by entered totals still has
  // needsRolls set. A dash is left for a lot with neither awards nor rolls.
  return (
    <li className="resolve-lot">
      <FantasyIcon entry={{ name }} size={28} />
      <p>
        <strong>{name}</strong>
        {quantity > 1 && ` × ${quantity}`}
        {tier && (
          <span className="hint">
            {' '}
            · {lootClaimLabels[tier]}: {claimants.map(nameOf).join(', ')}
          </span>
        )}
      </p>
      <p className="resolve-goes">
        {awards.length > 0 ? <Winners table={table} awards={awards} /> : needsRolls ? 'roll' : '—'}
      </p>
      {isSame && (
        <p className="resolve-dice small hint">
          no roll: every claimant gets {awards.every((award) => award.quantity === 1) ? 'one' : 'the same number'}
        </p>
      )}
      {needsRolls && isByHand && <DiceFields table={table} resolution={resolution} lot={lot} claimants={claimants} />}
      {needsRolls && !isByHand && (
        <p className="resolve-dice small hint">{claimants.map((id) => `${nameOf(id)} d100`).join(' · ')}</p>
      )}
      {favour && (
        <FavourComparison
          purses={table.purses}
          lot={lot}
          plain={plain?.lots.find((other) => other.holdingId === holdingId)}
          totals={favour.true}
          method={choices.method}
        />
      )}
    </li>
  )
}

interface WinnersProps {
  table: CampaignTable
  /**
   * Asks only for these two fields, so awards from a plan and awards from elsewhere fit alike.
   */
  awards: readonly { purseId: string; quantity: number }[]
}

/** "Hemi × 3, Sigurdr × 2", each with their face. */
export function Winners({ table, awards }: WinnersProps) {
  // Keyed by purse, so a purse may appear only once in awards. The comma is left off after the
  // last entry, and a purse that isn't in the table simply has no portrait.
  return awards.map(({ purseId, quantity }, index) => {
    const name = purseNameOr(table, purseId)
    return (
      <span key={purseId} className="inline-flex items-center gap-1.5">
        <Person small name={name} portrait={findById(table.purses, purseId)?.portrait} />
        <span>
          <strong>{firstName(name, table.purses)}</strong>
          {quantity > 1 && ` × ${quantity}`}
          {index < awards.length - 1 && ','}
        </span>
      </span>
    )
  })
}

interface DiceFieldsProps extends PreviewRowProps {
  claimants: readonly string[]
}

/** What was rolled at the table: one field for each roll that decides something. */
function DiceFields({ table, resolution, lot, claimants }: DiceFieldsProps) {
  const { choices, change } = resolution
  const { holdingId, name, missing, rolls, awards } = lot
  const highest = Math.max(...rolls.map(({ d100 }) => d100.at(-1) ?? 0))
  // The first round is always asked. A later one shows if the plan misses it or if something has
  // been typed there; without the last condition, a filled tie-break field would vanish once its
  // roll was no longer missing, and its text could not be cleared.
  const isAsked = (purseId: string, round: number) =>
    round === 1 ||
    missing.some((roll) => roll.purseId === purseId && roll.round === round) ||
    (choices.totals[totalKey(holdingId, purseId, round)] ?? '') !== ''
  // Each edit copies the other totals before setting its own key, so typing in one field keeps the
  // rest. Values stay text as typed, and an empty one counts as not entered.
  return (
    <div className="resolve-dice">
      {claimants.map((purseId) => {
        const who = purseNameOr(table, purseId)
        const rolled = rolls.find((entry) => entry.purseId === purseId)?.d100.length ?? 0
        // One round more than has been rolled, as room for a tie-break. After a single roll this
        // gives 1 and 2, and isAsked then drops round 2 unless it is needed or filled; before any
        // roll it gives just round 1.
        const rounds = Array.from({ length: rolled + 1 }, (_, index) => index + 1)
        const isWon = awards.length > 0 && rolls.find((entry) => entry.purseId === purseId)?.d100.at(-1) === highest
        return (
          <div key={purseId} className={clsx('resolve-roller', isWon && 'is-won')}>
            {rounds
              .filter((round) => isAsked(purseId, round))
              .map((round) => (
                <label key={round}>
                  {firstName(who, table.purses)}
                  {round > 1 && ' again'}
                  <NumberText
                    {...d100}
                    placeholder="d100"
                    aria-label={`${who}'s ${round > 1 ? 'tie-break ' : ''}d100 for ${name}`}
                    value={choices.totals[totalKey(holdingId, purseId, round)] ?? ''}
                    onChange={(value) =>
                      change({ totals: { ...choices.totals, [totalKey(holdingId, purseId, round)]: value } })
                    }
                  />
                </label>
              ))}
          </div>
        )
      })}
      {awards.length > 0 && (
        <p className="resolve-tally small">
          <RollTally rolls={rolls} table={table} />
        </p>
      )}
    </div>
  )
}

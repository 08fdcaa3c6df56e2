/*
 * Puts into words what favouring whoever has received less means: the switch with its basis and
 * standings, the comparison for one planned lot, and the line about a recorded resolution. Nothing
 * here decides who gets an item; the pieces read a plan, a standing or an event that is already
 * worked out. The switch sends its changes back through the resolution, and the standings follow
 * the basis found there. Amounts are in copper, and a lower total means further behind throughout.
 */
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { ActivityEvent } from '#model/records/journal/activity-event.ts'
import type { FavourTotals } from '#model/rules/treasure/favour-totals.ts'
import { computeFairnessStanding, wholeCampaign } from '#model/rules/treasure/fairness/standing.ts'
import type { PlannedLot } from '#model/rules/treasure/resolution/plan-resolution.ts'
import type { LootMethod } from '#model/rules/treasure/resolution/resolution-request.ts'
import { Select } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { gapText } from '../fairness/fairness-table.tsx'
import { useFairnessTable } from '../fairness/use-fairness-table.ts'
import { shortPurseName } from '../pool/pool-texts.ts'
import type { Resolution } from './use-resolution.ts'

const off =
  'Off. Uses Fairness totals to settle ties instead of re-rolling, and to order round-robin. Need still comes before Greed.'
const onByChoice = 'One at a time: you choose; the totals below are for information only.'
const on =
  'For this resolution only. Need still comes before Greed and only claimants can receive. Random: the highest roll still wins; a tie goes to whoever is further behind instead of rolling again. Round-robin: whoever is furthest behind goes next.'

interface FavourSwitchProps {
  resolution: Resolution
  claimants: readonly Purse[]
}

/** Whether whoever received less so far comes first where nothing else decides. */
export function FavourSwitch({ resolution, claimants }: FavourSwitchProps) {
  // basis is read from the resolution itself, while isFavoured and method come from choices; a new
  // basis still goes out through change like the rest. The session option can be picked only while
  // a session runs.
  const { choices, change, basis, isSessionRunning } = resolution
  const { isFavoured, method } = choices
  return (
    <div className="resolve-favour">
      <SwitchRow
        label="Favour whoever is behind"
        tag="New"
        hint={isFavoured ? (method === 'manual' ? onByChoice : on) : off}
        checked={isFavoured}
        onChange={(checked) => change({ isFavoured: checked })}
      />
      {isFavoured && (
        <>
          <p className="flex items-center gap-2 whitespace-nowrap">
            Behind on{' '}
            <Select
              aria-label="Favour basis"
              options={[
                { value: 'campaign', label: 'Campaign to date' },
                {
                  value: 'session',
                  label: `This session${!isSessionRunning ? ' (no session running)' : ''}`,
                  disabled: !isSessionRunning,
                },
              ]}
              value={basis}
              onChange={(basis) => change({ basis })}
            />
          </p>
          <Standings basis={basis} claimants={claimants} />
        </>
      )}
    </div>
  )
}

function Standings({ basis, claimants }: { basis: 'campaign' | 'session'; claimants: readonly Purse[] }) {
  const fairness = useFairnessTable()
  if (!fairness) return <p role="status">Loading…</p>
  const { table, viewer } = fairness
  // A session without endedAt is the one still running. If there is none, the period falls back to
  // the whole campaign even when basis says session.
  const session = table.journal.sessions.find(({ endedAt }) => endedAt === undefined)
  const period = basis === 'session' && session ? session.id : wholeCampaign
  // rows and others are joined before sorting, so how the standing splits them has no effect here.
  // Purses outside claimants drop out, and the lowest total comes first.
  const { rows, others } = computeFairnessStanding(table, viewer, period)
  const standings = [...rows, ...others]
    .filter(({ purseId }) => findById(claimants, purseId))
    .toSorted((a, b) => a.total - b.total)
  // A missing or zero gap shows the copper total instead, and gap text beginning with "level" is
  // cut down to that word.
  return (
    <ul aria-label="Fairness standings" className="lines small">
      {standings.map(({ purseId, name, total, gap }) => (
        <li key={purseId}>
          {name} <strong>{gap ? gapText(gap).replace(/^level.*/, 'level') : formatCopper(total)}</strong>
        </li>
      ))}
    </ul>
  )
}

interface FavourComparisonProps {
  purses: readonly Purse[]
  lot: PlannedLot
  /**
   * The same lot planned without favour; undefined when that plan doesn't hold it.
   */
  plain: PlannedLot | undefined
  totals: FavourTotals
  method: LootMethod
}

/** What favour changes for one lot. */
export function FavourComparison({ purses, lot, plain, totals, method }: FavourComparisonProps) {
  const nameOf = (id: string) => shortPurseName({ purses }, id)
  // A purse without an entry counts as having received 0, so it compares like one listed with 0.
  const received = (id: string) => totals.get(id) ?? 0
  const claimantsOf = (tier: 'need' | 'greed') =>
    lot.claims.filter(({ choice }) => choice === tier).map(({ purseId }) => purseId)
  const [lowest = '', second] = (lot.tier ? claimantsOf(lot.tier) : []).toSorted((a, b) => received(a) - received(b))
  // Strictly lower, because equal totals can't settle a tie: 300, 500 and 500 is clear, 300, 300
  // and 500 isn't. A lone claimant leaves second undefined and isn't clear either.
  const isClear = second !== undefined && received(lowest) < received(second)
  const needs = claimantsOf('need').map(received)
  // Greed claimants who trail even the lowest Need claimant, named so the DM sees why being behind
  // didn't put them first. With Need totals of 400 and 700, a Greed total of 250 is listed and one
  // of 400 isn't.
  const behind = lot.tier === 'need' ? claimantsOf('greed').filter((id) => received(id) < Math.min(...needs)) : []
  const awardsText = ({ awards }: PlannedLot) =>
    awards.map(({ purseId, quantity }) => `${nameOf(purseId)}${quantity > 1 ? ` × ${quantity}` : ''}`).join(', ')

  // Empty when favour settled no tie, which drops the whole bracket from the sentence built below.
  const favouredNames = lot.favoured.map(nameOf).join(', ')
  const texts = () => {
    // The first text is the one without favour, the second the one with it. Any method but random
    // gets the round-robin wording.
    if (method !== 'random')
      return [
        `${(plain && awardsText(plain)) || '—'} (name order)`,
        `${awardsText(lot) || '—'} (furthest behind first)`,
      ]
    // Both plans need awards before two outcomes can be set side by side; until then the texts
    // further down explain the rule instead.
    if (plain?.awards.length && lot.awards.length > 0)
      return [
        `${awardsText(plain)}.`,
        `${awardsText(lot)}${favouredNames && ` (tie settled for ${favouredNames}, behind)`}.`,
      ]
    if (!lot.needsRolls) return ['No roll: every claimant gets the same.', 'The same.']
    const tie = isClear
      ? `If the top rolls tie, ${nameOf(lowest)} gets it without a re-roll (further behind).`
      : 'The claimants are level, so a tie still rolls again.'
    return ['Highest d100 wins. A tie rolls again.', `Highest d100 still wins. ${tie}`]
  }
  const [without, withFavour] = texts()
  return (
    <dl className="resolve-comparison small">
      <dt className="hint">Without favour</dt>
      <dd>{without}</dd>
      <dt className="hint">With favour</dt>
      <dd>
        {withFavour}
        {behind.length > 0 &&
          ` ${behind.map(nameOf).join(', ')} ${behind.length === 1 ? 'is' : 'are'} further behind but marked Greed; Need comes first.`}
      </dd>
    </dl>
  )
}

/** Which totals a resolution went by. */
export function FavourNote({ purses, event }: Pick<CampaignTable, 'purses'> & { event: ActivityEvent }) {
  const { lootFavour } = event
  if (!lootFavour) return null
  // These totals come from the event, not from a fresh standing, so the note keeps telling what
  // was used at the time. toSorted copies, which leaves the recorded order untouched.
  const totals = lootFavour.totals
    .toSorted((a, b) => a.copper - b.copper)
    .map(({ purseId, copper }) => `${shortPurseName({ purses }, purseId)} ${formatCopper(copper)}`)
  return (
    <p className="small">
      Favoured whoever was behind, {lootFavour.basis === 'session' ? 'this session' : 'campaign to date'}. Totals used:{' '}
      {totals.join(', ')}.
    </p>
  )
}

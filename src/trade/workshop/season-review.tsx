/*
 * Shows one season's settlement, either as a proposal or as a record of what was applied, and the
 * presence of `applied` switches every label between the two. `SeasonReview` takes the proposed
 * figures from the quote and the earlier ones from a baseline that may be absent. It passes them
 * on twice: as realm conditions to `SeasonConditions`, which draws a figure for each condition,
 * and as exchanges to `SeasonQuotes`. The dice rolls follow in a folded list when there are any.
 * Nothing here changes the campaign.
 */
import { useMemo } from 'react'
import { sameCanonical } from '#model/base/canonical-json.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import type { SeasonSnapshot } from '#model/records/trade/season-snapshot.ts'
import type { TradeExchange } from '#model/records/trade/trade-exchange.ts'
import type { SeasonDraw, SeasonQuote } from '#model/records/trade/trade-season.ts'
import { seasonName } from '#model/rules/prices/realm-conditions.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { SeasonQuotes } from './season-quotes.tsx'
import { SeasonFigure, type SeasonValues } from './season-values.tsx'
import './season.css'

/**
 * The quote comes without its own `before`, so the earlier market can only arrive as `baseline`.
 * That may be undefined, and the view then says so while still showing the proposal.
 */
interface SeasonReviewProps {
  quote: Omit<SeasonQuote, 'before'>
  /** The market that it was planned on, where that is known. */
  baseline: SeasonSnapshot | undefined
  /** What came of it; nothing while it is a proposal. */
  applied?: { exchanges: readonly TradeExchange[]; realm: RealmConditions }
}

/** A season's prices and conditions beside those before it. */
export function SeasonReview({ quote, baseline, applied }: SeasonReviewProps) {
  // `fromEpoch` counts from nought while readers see seasons counted from one, so epoch 0 is
  // headed "season 1". Both the heading and the section's spoken label add the one.
  const { fromEpoch, season, mode, hardship, exchanges, realm, draws } = quote
  // Exchanges and realm must both equal the proposal for it to count as approved unchanged; a
  // difference in either marks an override. While `applied` is undefined the result is false, so a
  // proposal never reads as overridden. The comparison walks whole records, which is why it is
  // memoised on the three values it reads.
  const isOverridden = useMemo(
    () =>
      applied !== undefined && !(sameCanonical(applied.exchanges, exchanges) && sameCanonical(applied.realm, realm)),
    [applied, exchanges, realm],
  )
  return (
    <section
      className="season-review"
      aria-label={applied ? `Seasonal settlement record · season ${fromEpoch + 1}` : 'Seasonal settlement preview'}
    >
      <div className="season-head">
        <div>
          <h3 className="title">
            {applied ? 'Recorded settlement' : seasonName(season)} · season {fromEpoch + 1}
          </h3>
          <p>
            {mode === 'automatic' ? 'Automatic Mode' : 'Classic Mode'} · Original proposal: <strong>{hardship}</strong>
          </p>
          {applied && (
            <p>
              Proposed {seasonName(realm.season)} · Applied {seasonName(applied.realm.season)} ·{' '}
              {isOverridden ? 'DM override recorded' : 'Proposal approved unchanged'}
            </p>
          )}
        </div>
        <div className="small hint">
          <p>
            Before shows the market recorded when this preview was prepared. Proposed shows the original proposal
            {applied && '; Applied shows the approved result'}.
          </p>
          {!applied && (
            <p>
              Shops keep their prices until you press “Reprice open shops now” in{' '}
              <AppLink href="/features/financial">Financial Settings</AppLink>.
            </p>
          )}
          {!baseline && (
            <p>
              Original baseline unavailable for this record. The saved proposal{' '}
              {applied ? 'and applied result remain' : 'remains'} available below.
            </p>
          )}
        </div>
      </div>
      <SeasonConditions
        realms={{ before: baseline?.realm, proposed: realm, ...(applied && { applied: applied.realm }) }}
      />
      <SeasonQuotes quote={quote} baseline={baseline} applied={applied?.exchanges} isOverridden={isOverridden} />
      {draws.length > 0 && <SeasonRolls draws={draws} />}
    </section>
  )
}

/**
 * Each draw's `key` serves both as the row's identity and as its visible text, so keys have to be
 * unique within one season. The caller leaves the section out for an empty list.
 */
function SeasonRolls({ draws }: { draws: readonly SeasonDraw[] }) {
  return (
    <FoldSection title="Recorded seasonal d100 rolls">
      <LongList items={draws} keyOf={({ key }) => key} rowHeight={24} label="Recorded seasonal d100 rolls">
        {({ key, roll, source }) => (
          <p className="wrap-anywhere small">
            {key}: <strong className="figure">{roll}</strong> · {source === 'server' ? 'room server' : 'local DM'}
          </p>
        )}
      </LongList>
    </FoldSection>
  )
}

/**
 * The order here is the order of the rows. `as const` keeps each field name a literal type, which
 * lets it index `RealmConditions` directly; a plain string array would lose that check.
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
function SeasonConditions({ realms }: { realms: SeasonValues<RealmConditions> }) {
  // Whether the season is decided is read from the presence of the `applied` key and not from its
  // value, the same test that `SeasonFigure` makes. That is why the key is spread in conditionally
  // on both levels: passing `applied: undefined` would make a mere proposal count as decided.
  const { before, proposed } = realms
  const isDecided = 'applied' in realms
  return (
    <section className="season-conditions">
      <h4 className="caps">Seasonal conditions · {isDecided ? 'before, proposed and applied' : 'before, proposed'}</h4>
      <dl>
        {conditions.map(([field, label]) => (
          <FactRow key={field} label={label}>
            <SeasonFigure
              values={{
                before: before?.[field],
                proposed: proposed?.[field],
                ...(isDecided && { applied: realms.applied?.[field] }),
              }}
            >
              {(value) => (field === 'season' ? seasonName(value) : value)}
            </SeasonFigure>
          </FactRow>
        ))}
      </dl>
      {!before && <p className="small hint">Before: Values not recorded.</p>}
    </section>
  )
}

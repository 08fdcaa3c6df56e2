/*
 * Lays a plan out like a bill: a row for each recipient, one for a leftover that has a
 * destination, the sum that the source pays, and a closing line of arithmetic. The amounts come
 * from the plan and are not planned again here; only the source's balance afterwards is worked
 * out, from the coins it holds in the table. The table otherwise supplies names and portraits.
 */
import { Check } from 'lucide-react'
import { coinsToCopper, copperToCoins } from '#model/base/money/coins.ts'
import { formatCopper, formatCount } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { SplitPlan } from '#model/rules/splits/plan-coin-split.ts'
import { splitLeftoverText } from '#model/rules/splits/split-text.ts'
import { Person } from '#ui/icons/person.tsx'
import { CoinDisc } from '#ui/money/coin-disc.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import './split.css'

interface SplitPreviewProps {
  plan: SplitPlan
  table: CampaignTable
  /**
   * Purse ids; a recipient among them gets "(you)" after the name, and no amount depends on it.
   */
  you?: readonly string[]
  title?: string
  note?: string
}

/** What a split will do, down to the copper, as a reckoning on paper. */
export function SplitPreview({ plan, table, you = [], title = 'Preview', note }: SplitPreviewProps) {
  // The closing line relies on n × share + remainder being equal to copper: 100 copper among 3
  // gives 3 × 33 + 1 = 100. A recipient who is also the source "keeps" the share, so that row has
  // neither coins nor a plus sign. The leftover likewise gets its plus only if remainderMoves is
  // set.
  const { n, share, remainder, remainderTo, remainderMoves, sourceId, copper, debit } = plan
  // Null is accepted because a plan may have no source; the lookup then finds nothing and the
  // "pays" row is left out.
  const purseOf = (id: string | null) => table.purses.find((purse) => purse.id === id)
  const nameOf = (id: string) => purseOf(id)?.name ?? 'the party fund'
  const source = purseOf(sourceId)
  return (
    <section className="slip reckoning" data-tone="paper" aria-label="Split preview">
      <header>
        <h3 className="caps">{title}</h3>
        <p role="status">
          {countOf(n, 'share')} of <strong>{formatCopper(share)}</strong>
        </p>
      </header>
      <ul style={columnsFor(-debit)}>
        {plan.recipientIds.map((id) => {
          // Goes after the name but before "keeps", as in "Mira (you) keeps".
          const own = you.includes(id) ? ' (you)' : ''
          return (
            <li key={id}>
              <Person name={nameOf(id)} portrait={purseOf(id)?.portrait} small />
              <span className="name">{id === sourceId ? `${nameOf(id)}${own} keeps` : nameOf(id) + own}</span>
              {id === sourceId ? <span /> : <ShareCoinChips copper={share} />}
              <Worth copper={share} sign={id === sourceId ? '' : '+'} ruled />
            </li>
          )
        })}
        {remainder > 0 && remainderTo !== null && (
          <li className="plain">
            <span>{splitLeftoverText(plan, nameOf, 'present')}</span>
            <Worth copper={remainder} sign={remainderMoves ? '+' : ''} ruled />
          </li>
        )}
        {source && (
          <li className="plain total summed">
            <span>
              <span className="name">{source.name} pays</span>{' '}
              <span className="help">
                Afterwards it holds {formatCopper(Math.max(0, coinsToCopper(source.coins) - debit))}.
              </span>
            </span>
            <Worth copper={debit} sign={'\u2212'} ruled />
          </li>
        )}
      </ul>
      <p className="proof">
        {n} × {formatCount(share)} cp{remainder > 0 && ` + ${remainder} cp leftover`} = {formatCount(copper)} cp
        <strong>
          <Check size={14} aria-hidden /> nothing created or lost
        </strong>
        {note && ` · ${note}`}
      </p>
    </section>
  )
}

/** A share as the coins that it comes in. The figures beside it say the same aloud. */
function ShareCoinChips({ copper }: { copper: number }) {
  // Just gold, silver and copper are shown, and a kind with a count of zero gets no disc.
  const coins = copperToCoins(copper)
  return (
    <span className="coins" aria-hidden>
      {(['gp', 'sp', 'cp'] as const)
        .filter((coin) => coins[coin] > 0)
        .map((coin) => (
          <span key={coin} className="coin">
            <CoinDisc coin={coin} />
            {formatCount(coins[coin])}
          </span>
        ))}
    </span>
  )
}

/*
 * Shows a finished return plan on one sheet and sends it to the ledger as a single command. The
 * plan, and the table it was drawn up from, come from the form; nothing here can alter them. A
 * press on the last button turns the plan into ids, quantities and copper and waits for the
 * answer. An accepted return ends in onDone; a refused one goes through onBack to the form, and so
 * does a plain step back.
 */
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { seenHash } from '#model/base/as-seen.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { returnTerms } from '#model/rules/treasure/loot-return.ts'
import { Button } from '#ui/controls/button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LateNotice } from '#ui/messages/late-notice.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { takeOver } from '#ui/take-over.ts'
import type { ReturnPlan } from './plan-return.ts'

interface ReturnReviewProps {
  /** The campaign as it was when the review opened: that is what the DM agrees to, whatever happens meanwhile. */
  table: CampaignTable
  /**
   * The form passes its current purse, not the one inside `table`. Its id and name are what the
   * sheet uses of it; amounts come from the plan.
   */
  purse: Purse
  /**
   * Has to be drawn up from the same `table`, or the sheet would list one state and `expect` would
   * vouch for another.
   */
  plan: ReturnPlan
  onDone: () => void
  /** With the refusal, if there was one. */
  onBack: (refusal?: string) => void
}

/** All that goes back to the party, on one sheet, before it does. */
export function ReturnReview({ table, purse, plan, onDone, onBack }: ReturnReviewProps) {
  const { lootReturn } = useLedgerActions()
  // Each review is one return: pressed twice, it counts once.
  const { commandId } = useCommandId()
  const [isBusy, setBusy] = useState(false)
  const { fund, isPooled, claims } = plan
  // This one list goes into both the command and the hash of its terms, so the two can't speak of
  // different items.
  const items = plan.items.map(({ holding, quantity }) => ({ holdingId: holding.id, quantity }))
  // Undefined stands for coin text that couldn't be read. The form opens no review then, so the 0
  // is a fallback for the type.
  const copper = plan.copper ?? 0

  const send = async () => {
    // The fund is missing when the table has no party fund at all, as planReturn otherwise falls
    // back to the first one.
    if (isBusy || !fund) return
    setBusy(true)
    const refusal = await lootReturn(
      {
        purseId: purse.id,
        to: { fundId: fund.id, pool: isPooled },
        items,
        copper,
        expect: seenHash(returnTerms(table, purse.id, items)),
      },
      { commandId },
    )
    // Null means the return went through; a refusal is handed back to be shown above the form.
    if (refusal === null) onDone()
    else onBack(refusal)
  }
  // The ref is one module-level function, so React calls it when the section appears and not again
  // at each render. The negative tabIndex lets a script focus a section.
  return (
    <section
      ref={takeOver}
      tabIndex={-1}
      aria-label="Return to the party?"
      aria-busy={isBusy}
      className="slip return-review scroll-mt-24"
      data-tone="paper"
    >
      <h3 className="subheading">Return to the party?</h3>
      <p>
        From {purse.name} to {isPooled ? `the treasure pool (${fund?.name})` : fund?.name}:
      </p>
      <ul>
        {plan.items.map(({ holding, quantity }) => {
          const { name } = toldHolding(holding)
          // With 2 chosen out of 5, 3 stay and the line says so. Attunement is said to end just
          // when the whole holding goes.
          const kept = holding.quantity - quantity
          return (
            <li key={holding.id}>
              <FantasyIcon entry={{ name }} size={28} />
              <span>
                <strong>{name}</strong> × {quantity}
                {holding.attuned && kept === 0 && ' · attunement ends'}
              </span>
              {kept > 0 && <span className="small hint">{countOf(kept, 'stays', 'stay')}</span>}
            </li>
          )
        })}
        {copper > 0 && (
          <li>
            <FantasyIcon ui="Split coins" size={28} />
            <span>
              <Worth copper={copper} />
              {isPooled && ` to ${fund?.name}`}
            </span>
          </li>
        )}
        {claims > 0 && (
          <li>
            <span />
            {countOf(claims, 'open treasure-pool claim')} withdrawn
          </li>
        )}
      </ul>
      <p className="small hint">
        One transaction: everything moves or nothing does. Each item gets a ledger line naming {purse.name}.
        {isPooled && ' Items arrive in the pool unclaimed.'} Fairness totals don't change.
      </p>
      <LateNotice isWaiting={isBusy}>
        Waiting for the campaign to confirm. Pressing again can't move anything twice.
      </LateNotice>
      <div className="return-foot">
        <Button variant="ghost" disabled={isBusy} onClick={() => onBack()}>
          Back to edit
        </Button>
        <Button disabled={isBusy} onClick={() => void send()}>
          {isBusy ? 'Returning…' : 'Return to party'}
        </Button>
      </div>
    </section>
  )
}

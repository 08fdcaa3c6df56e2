/*
 * Asks whether goods should go back to the party once a character has left, and swaps the question
 * for the return form when the DM wants to choose. Cancelling the form leads back to the question,
 * while a finished return and the decision to keep everything both end in `onKeep`. Nothing is
 * moved by the question itself.
 */
import { useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { canReturnToParty, keptGoodsReasons, returnableSummary } from '#model/rules/treasure/loot-return.ts'
import { Button } from '#ui/controls/button.tsx'
import { takeOver } from '#ui/take-over.ts'
import { ReturnToPartyForm } from './return-to-party-form.tsx'

interface DepartedCharacterPromptProps {
  table: CampaignTable
  purse: Purse
  /** The question is settled: what wasn't returned stays with the character. */
  onKeep: () => void
}

/** Asks about what somebody carries who has just left the party. */
export function DepartedCharacterPrompt({ table, purse, onKeep }: DepartedCharacterPromptProps) {
  const [isChoosing, setChoosing] = useState(false)
  const summary = returnableSummary(table, purse)
  // Checked on every render, also while choosing: if the goods are gone or may no longer be
  // returned, the question and the form both disappear.
  if (summary === null || !canReturnToParty(table, purse)) return null
  // Question and form are separate elements, so `takeOver` is called anew with whichever one
  // appears.
  if (isChoosing)
    return (
      <div ref={takeOver} tabIndex={-1} className="scroll-mt-24">
        <ReturnToPartyForm table={table} purse={purse} onDone={onKeep} onCancel={() => setChoosing(false)} />
      </div>
    )
  return (
    <section
      ref={takeOver}
      tabIndex={-1}
      role="status"
      aria-label={`${purse.name} left the party`}
      className="banner scroll-mt-24"
    >
      <div className="return-question">
        <p>
          <strong>
            {purse.name} left with {summary}.
          </strong>{' '}
          Return them to the party?
        </p>
        <p className="hint">Nothing moves unless you choose. Keeping them leaves everything with {purse.name}.</p>
        {keptGoodsReasons(table, purse.id).map((reason) => (
          <p key={reason} className="small hint">
            {reason}
          </p>
        ))}
      </div>
      <Button variant="secondary" onClick={() => setChoosing(true)}>
        Choose what to return…
      </Button>
      <Button variant="ghost" onClick={onKeep}>
        Keep with {purse.name}
      </Button>
    </section>
  )
}

/*
 * Presents the summary of a player's report in a dialog: transactions with their totals, loan
 * requests, messages and any sheets that arrived. The entries are shown as the report gave them,
 * but each row asks the current ledger whether its line still stands, and offers to void it only
 * then. Loans are answered here as well, and the answer shown is read from local state and not
 * from the loan records. Closing, by either way, goes through clearReportSummary.
 */
import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { aroundNames } from '#model/base/text.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { LoanRecord } from '#model/records/lists/loan-record.ts'
import { isStanding } from '#model/rules/ledger/voided-line.ts'
import { useAction } from '../use-action.ts'
import { clearReportSummary, type ReportSummary } from '#storage/player-link/report-summary.ts'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { SignedAmount } from '#ui/money/signed-amount.tsx'

/** What a player's report brought, right after the DM approved it. */
export function ActivityReportReview({ summary }: { summary: ReportSummary }) {
  // Transactions and messages keep their heading when empty, with a hint below it, whereas loans
  // and sheets are left out altogether.
  const { who, entries, totals, switchedToDm, notes, loans, sheets } = summary
  return (
    <ThemedDialog open onOpenChange={clearReportSummary} title="From this player">
      <div className="grid gap-4">
        <p>Every transaction and message from {who.join(', ') || 'This player'}.</p>
        {sheets.length > 0 && (
          <p>
            A 2014 character sheet arrived for {sheets.map(({ name }) => name).join(', ')}. It is on the Party page.
          </p>
        )}
        {switchedToDm && (
          <p className="banner banner--danger">
            This player switched to dungeon master before sending the activity report. The purchases may have been
            changed after that switch.
          </p>
        )}
        <section>
          <h3 className="caps">Transactions</h3>
          {entries.length === 0 && <p className="hint">No transactions.</p>}
          <ul className="lines">
            {entries.map((entry) => (
              <ReportEntryRow key={entry.id} entry={entry} />
            ))}
          </ul>
          {totals.map(({ name, copper }) => (
            <p key={name}>
              {aroundNames(name)}: {totalText(copper)}
            </p>
          ))}
        </section>
        <Loans loans={loans} />
        <section>
          <h3 className="caps">Messages</h3>
          {notes.length === 0 && <p className="hint">No messages.</p>}
          <ul className="grid gap-2">
            {notes.map(({ id, label, text }) => (
              <li key={id}>
                <span className="small hint block">{label}</span>
                {text}
              </li>
            ))}
          </ul>
        </section>
      </div>
      <DialogFoot>
        <Button variant="secondary" onClick={clearReportSummary}>
          Close
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

function ReportEntryRow({ entry: { id, name, summary, copper } }: { entry: ReportSummary['entries'][number] }) {
  const { voidLine } = useLedgerActions()
  // Finds the line only while it stands, so one that was voided, here or elsewhere, or that isn't
  // in this ledger, loses its button while the row stays. The id is compared first, so isStanding
  // is asked about the matching line alone.
  const line = useLedgerValue(({ ledger }) =>
    ledger.find((candidate) => candidate.id === id && isStanding(ledger, candidate)),
  )
  return (
    <li>
      <span className="min-w-0 grow">
        {name} · {summary}
      </span>
      <SignedAmount copper={copper} label={formatCopper(Math.abs(copper))} />
      {line && (
        <Button variant="ghost" onClick={() => void voidLine(line)}>
          Void
        </Button>
      )}
    </li>
  )
}

/**
 * The words carry the sign, so the amount is formatted without it: -250 gives "spent" with the
 * text for 250, and 250 gives "gained" with the same text. Zero is taken first, as it would
 * otherwise count as gained.
 */
function totalText(copper: number): string {
  if (copper === 0) return 'no coin change'
  return copper < 0 ? `spent ${formatCopper(-copper)}` : `gained ${formatCopper(copper)}`
}

function Loans({ loans }: { loans: readonly LoanRecord[] }) {
  const { decideLoan } = useLedgerActions()
  // Answers by loan id; a loan without one still shows its two buttons. They last only as long as
  // this component stays mounted.
  const [decided, setDecided] = useState<Readonly<Record<string, 'approved' | 'denied'>>>({})
  // One flag serves the whole list, so while one loan is being answered the buttons of all the
  // others are disabled too.
  const { isBusy, whileBusy } = useAction()
  const decide = async (id: string, status: 'approved' | 'denied') => {
    // The answer shows only once the action has given a truthy result; otherwise the buttons stay
    // and the DM can try again. Building on the last state, and not on the one from this render,
    // keeps answers that were given in between.
    if (await whileBusy(() => decideLoan(id, status))) setDecided((last) => ({ ...last, [id]: status }))
  }
  // Has to come after the hooks: React needs the same hooks in the same order on each render,
  // whether or not there are loans.
  if (loans.length === 0) return null
  return (
    <section>
      <h3 className="caps">Loans</h3>
      <ul className="grid gap-3">
        {loans.map(({ id, purseName, copper, note }) => (
          <li key={id}>
            <p>
              {purseName} asks for {formatCopper(copper)}
            </p>
            <p className="small hint">{note}</p>
            {decided[id] ? (
              <p>{decided[id] === 'approved' ? 'Approved.' : 'Denied.'}</p>
            ) : (
              <div className="mt-1 flex gap-2">
                <Button variant="secondary" disabled={isBusy} onClick={() => void decide(id, 'approved')}>
                  Approve
                </Button>
                <Button variant="secondary" disabled={isBusy} onClick={() => void decide(id, 'denied')}>
                  Deny
                </Button>
              </div>
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}

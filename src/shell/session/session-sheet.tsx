/*
 * Shows one of two dialogs: the sheet for starting and ending a session, or the recap of the last
 * ended one. Ending a session, or asking for the recap among the digest lines, sets a local flag,
 * and the next render swaps the dialogs. Closing either one goes through the shared sheet state,
 * which the host listens to.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { TextLink } from '../links/text-link.tsx'
import { SessionRecapDialog } from './recap-button.tsx'
import { sessionDigest } from './session-digest.ts'
import { SessionForm } from './session-form.tsx'
import { sessionInfo, sessionLabel } from './session-info.ts'
import { closeSessionSheet } from './sheet-state.ts'
import { SinceLastSession } from './since-last-session.tsx'

/**
 * Both dialogs get the same selector, so the swap to the recap does not change where focus
 * returns.
 */
const returnFocus = '.session-chip'

/** Starts and ends the evenings of play, and tells what happened in the last one and since. */
export function SessionSheet() {
  const journal = useLedgerValue((table) => table.journal)
  // The digest is undefined until a session has ended, so last can be missing while the journal
  // exists.
  const last = useLedgerValue((table) => sessionDigest(table)?.last)
  // It takes the place of the sheet: right after an evening, it is what comes next.
  const [isRecap, setRecap] = useState(false)
  if (!journal) return null
  // The flag alone is not enough: without an ended session there is nothing to recap, and the
  // sheet stays up.
  if (isRecap && last)
    return (
      <SessionRecapDialog
        session={last}
        archived={findById(journal.reports ?? [], last.id)}
        onClose={closeSessionSheet}
        returnFocus={returnFocus}
      />
    )
  // With no session running, number is that of the next one, which the text below relies on.
  const info = sessionInfo(journal)
  const { running, number } = info
  return (
    <ThemedDialog open onOpenChange={closeSessionSheet} title={sessionLabel(info)} returnFocus={returnFocus}>
      <div className="grid gap-4">
        <p>{running ? `Running: ${running.name}.` : `No session is running. The next one is session ${number}.`}</p>
        <SessionForm onStart={closeSessionSheet} onEnd={() => setRecap(true)} onLeave={closeSessionSheet} />
        <TextLink href="/features/time" className="justify-self-start" onClick={closeSessionSheet}>
          Session Time
        </TextLink>
        {last ? (
          <>
            <SinceLastSession onNavigate={closeSessionSheet} onRecap={() => setRecap(true)} />
            <TextLink href="/?view=home#since-last-session" className="justify-self-start" onClick={closeSessionSheet}>
              Open on the Desk
            </TextLink>
          </>
        ) : (
          <p className="hint">After your first session ends, this shows what happened since.</p>
        )}
      </div>
    </ThemedDialog>
  )
}

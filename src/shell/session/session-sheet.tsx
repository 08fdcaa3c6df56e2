import { lazy, Suspense, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { useShellSlots } from '../frame/shell-slots.ts'
import { AppLink } from '../links/app-link.tsx'
import { sessionDigest } from './session-digest.ts'
import { SessionForm } from './session-form.tsx'
import { sessionInfo, sessionLabel } from './session-info.ts'
import { closeSessionSheet } from './sheet-state.ts'
import { SinceLastSession } from './since-last-session.tsx'

/** It needs the rules by which an archived campaign is read. */
const ArchivedRecap = lazy(async () => ({ default: (await import('./session-recap.tsx')).ArchivedRecap }))

/** Starts and ends the evenings of play, and tells what happened in the last one and since. */
export function SessionSheet() {
  const journal = useLedgerValue((table) => table.journal)
  const { hasScreen } = useShellSlots()
  const [hasEnded, setEnded] = useState(false)
  if (!journal) return null
  const info = sessionInfo(journal)
  const { running, number } = info
  return (
    <ThemedDialog open onOpenChange={closeSessionSheet} title={sessionLabel(info)} returnFocus=".session-chip">
      <div className="grid gap-4">
        <p>{running ? `Running: ${running.name}.` : `No session is running. The next one is session ${number}.`}</p>
        <SessionForm info={info} onStart={closeSessionSheet} onEnd={() => setEnded(true)} />
        {hasScreen('/features/time') && (
          <AppLink href="/features/time" className="link justify-self-start" onClick={closeSessionSheet}>
            Session Time
          </AppLink>
        )}
        <LastSession isNews={hasEnded} />
      </div>
    </ThemedDialog>
  )
}

/** The last session that ended; its recap stands open when it ended just now. */
function LastSession({ isNews }: { isNews: boolean }) {
  const last = useLedgerValue((table) => sessionDigest(table)?.last)
  const report = useLedgerValue((table) => table.journal.reports?.find(({ id }) => id === last?.id))
  if (!last) return <p className="hint">After your first session ends, this shows what happened since.</p>
  return (
    <>
      <SinceLastSession onNavigate={closeSessionSheet} />
      <AppLink href="/?view=home#since-last-session" className="link justify-self-start" onClick={closeSessionSheet}>
        Open on the Desk
      </AppLink>
      {report && (
        <FoldSection key={last.id} title={`Recap · ${last.name}`} reveal={isNews}>
          <Suspense fallback={<p role="status">Reading the session’s records…</p>}>
            <ArchivedRecap session={last} report={report} />
          </Suspense>
        </FoldSection>
      )}
    </>
  )
}

import { toast } from '#platform/toasts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { runCommand, tellOutcome } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import type { RecordedDecision } from './review-decision-card.tsx'

interface Answer {
  text: string
  /** Why the request came to nothing all the same; undefined when it didn't. */
  reason: (table: CampaignTable) => string | undefined
}

/** Sends the DM's answer, and tells what came of it: by then, what was asked may no longer be possible. */
export async function answerRequest(command: DeviceCommand, { text, reason }: Answer): Promise<RecordedDecision> {
  const outcome = await runCommand(command)
  const { table } = getSnapshot()
  const why = table && reason(table)
  if (why !== undefined) {
    toast.info(why)
    return { ...outcome, ended: 'cancelled', isTold: true }
  }
  tellOutcome(outcome, text)
  return { ...outcome, isTold: true }
}

import { randomId } from '#contract/cryptography.ts'
import { runCommand } from '#ledger/run.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'

type Decision = 'approved' | 'denied'

const ids = new Map<string, string>()

/** The same decision keeps its id for the page's life: repeated on its card and in bulk, it counts once. */
function decisionCommandId(requestId: string, status: Decision): string {
  const key = `${requestId}|${status}`
  const id = ids.get(key) ?? randomId()
  ids.set(key, id)
  return id
}

/** Approves or declines a payment that a player asked for; a refusal throws its sentence. */
export function decidePayment(requestId: string, status: Decision): Promise<CommandOutcome> {
  return runCommand({ kind: 'payment-decision', id: decisionCommandId(requestId, status), requestId, status })
}

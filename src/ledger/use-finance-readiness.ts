/*
 * Turns the state of the room and of pending downtime into one text, and locks exactly when that
 * text isn't empty.
 */
import { useRoomLink } from './use-ledger.ts'

/** Whether money matters can be settled now, and if not, why. */
export function useFinanceReadiness(
  hasPendingDowntime = false,
  waits = 'repayment or financial plan changes',
): { locked: boolean; reason: string } {
  const { joined, viewOnly, mine, who } = useRoomLink()
  const reason = reasonToWait()
  return { locked: reason !== '', reason }

  function reasonToWait(): string {
    // The first reason that applies wins: between sessions, neither the turn nor downtime is
    // mentioned.
    if (viewOnly) return 'Viewing between sessions. Actions wait until the DM resumes play.'
    if (joined && !mine) return `Waiting for the end of ${who}'s turn.`
    return hasPendingDowntime ? `The DM must settle or cancel pending downtime before ${waits}.` : ''
  }
}

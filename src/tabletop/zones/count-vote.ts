import { runCommand } from '#ledger/run.ts'
import { campaignNow } from '#storage/state/room-link.ts'

const graceMs = 500
const retryMs = 5000

/** Tells the time each second, and has a vote counted once its own is up. The room may find it open still: its clock decides. */
export function countVoteAt(deadline: number, requestId: string, tick?: (now: number) => void): () => void {
  let triedAt = 0
  const timer = setInterval(() => {
    const now = campaignNow()
    tick?.(now)
    if (now < deadline + graceMs || now < triedAt + retryMs) return
    triedAt = now
    // Whoever comes second hears that it is decided already.
    runCommand({ kind: 'zone-request-resolve', requestId, action: 'settle' }).catch(() => undefined)
  }, 1000)
  return () => clearInterval(timer)
}

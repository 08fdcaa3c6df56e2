/*
 * Decides whether the viewer gets a link to the encounter behind an entry's loot. A first check,
 * on role and room alone, costs no request; only if it passes is the encounter fetched and
 * compared with what the entry recorded. The fetch runs again on a retry or when the account
 * changes, and its result counts only for the attempt that asked.
 */
import { useEffect, useState } from 'react'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { useViewerIdentity } from '#ledger/use-viewer-identity.ts'
import type { EncounterLootProvenance } from '#model/records/journal/journal-entry.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { accountChangedEvent } from '#rooms/account-service/account-request.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { type AwardAccess, canOpenEncounterAward, encounterAwardHref } from './encounter-award-href.ts'

/** Names the award that an entry tells of, and leads its DM to the encounter. */
export function EncounterReceiptLink({ provenance }: { provenance: EncounterLootProvenance }) {
  const seat = useSeat()
  const { ownedDevice } = useViewerIdentity(seat)
  const { joined, role: roomRole, code } = useRoomState()
  // A new object on each render, so `CheckedLink` is keyed by its contents, not its identity. When
  // a value in it or in the provenance changes, the key does too, and the link starts over with no
  // answer from the former access.
  const access = { role: seat.role, joined, roomRole, code, ownedDevice }
  return (
    <div className="small">
      {canOpenEncounterAward(provenance, access) ? (
        <CheckedLink key={JSON.stringify([provenance, access])} provenance={provenance} access={access} />
      ) : (
        <p>Only the DM can open the receipt of this encounter.</p>
      )}
      {seat.role === 'player' && <FeatureLink feature="finances">Open My Finances</FeatureLink>}
    </div>
  )
}

interface CheckedLinkProps {
  provenance: EncounterLootProvenance
  access: AwardAccess
}

/** Asks first: the encounter may be gone, or have been awarded anew. */
function CheckedLink({ provenance, access }: CheckedLinkProps) {
  const { encounterId } = provenance
  // Numbers the requests. Raising it is all that a retry or an account change does; the effect
  // below then asks again.
  const [attempt, setAttempt] = useState(0)
  // An answer without `encounter` stands for a request that failed.
  const [answer, setAnswer] = useState<{ attempt: number; encounter?: EncounterDetail }>()
  useEffect(() => {
    // Counts from the last value, because this listener is added once and would otherwise keep
    // seeing the first render's 0.
    const again = () => setAttempt((last) => last + 1)
    window.addEventListener(accountChangedEvent, again)
    return () => window.removeEventListener(accountChangedEvent, again)
  }, [])
  useEffect(() => {
    // The result is handed to React as the effect's cleanup, so it runs before the next attempt
    // and on unmounting.
    return whileWanted(
      (signal) => encounterRequest('encounters/detail', { id: encounterId }, signal),
      (encounter) => setAnswer({ attempt, encounter }),
      () => setAnswer({ attempt }),
    )
  }, [encounterId, attempt])
  // Holds before the first answer and again after each retry: with an answer for attempt 0 and
  // `attempt` now 1, the old result is hidden at once.
  if (answer?.attempt !== attempt) return <p role="status">Checking original receipt access…</p>
  // A failed request and an encounter that no longer fits the entry both leave this undefined, and
  // so end in the same message and retry button.
  const href = answer.encounter && encounterAwardHref(provenance, answer.encounter, access)
  if (href) return <ArrowLink href={href}>Open original encounter receipt</ArrowLink>
  return (
    <>
      <p role="status">The original receipt is unavailable in this campaign access.</p>
      <Button variant="secondary" onClick={() => setAttempt(attempt + 1)}>
        Retry receipt access
      </Button>
    </>
  )
}

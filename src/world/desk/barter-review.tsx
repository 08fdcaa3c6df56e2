/*
 * Puts a barter attempt into the general list of requests, with the same choice of answers as the
 * card at the desk. `BarterReview` finds the attempt behind a row, and `Card` turns its status
 * into labels and handlers for the shared `ReviewDecisionCard`. Its `resolve` runs the command,
 * then reads the ledger's snapshot, because the props still show the attempt as it was before.
 * From that snapshot come the dice to show and the outcome handed back to the list.
 */
import { useState } from 'react'
import { runCommand } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import { npcOf } from '#model/rules/npcs/barter/barter-table.ts'
import { offerSummary } from '#model/rules/npcs/barter/trade-side.ts'
import { decidedOutcome } from '#model/rules/review/review-queue.ts'
import { publishRoll } from '#platform/roll-bus.ts'
import { GoodsInTruth } from '#shell/review/goods-in-truth.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'
import { ConversationLog } from '../talk/conversation-log.tsx'
import { barterAttemptLines, formatChance, formatFairness } from '../talk/lines.ts'
import { BarterQuoteFacts, barterCharacter, useBarterValues } from './barter-resolve-card.tsx'
import { barterRollEvent } from './new-rolls.ts'
import './desk.css'

type Resolution = Extract<DeviceCommand, { kind: 'npc-barter-resolve' }>

/**
 * Serves both the row's table and the snapshot's, which may be missing. Without a table, a world
 * or any barter journal it searches an empty list and finds nothing.
 */
const attemptOf = (table: CampaignTable | undefined, id: string) =>
  findById(table?.journal.world?.npcBarter?.attempts ?? [], id)

/** An offer to somebody of the world, in every list of requests. */
export function BarterReview(props: ReviewCardProps) {
  const attempt = attemptOf(props.table, props.row.id)
  // A row whose attempt is gone shows nothing. The check stands outside `Card` so that the hooks
  // there can count on an attempt.
  return attempt && <Card {...props} attempt={attempt} />
}

function Card({ table, attempt, ...props }: ReviewCardProps & { attempt: NpcBarterAttempt }) {
  const { id: attemptId, revision, status, give, ask, roll, quote } = attempt
  const character = barterCharacter(table, attempt)
  const npc = npcOf(table, attempt.npcId)?.name ?? 'Former NPC'
  // The value fields show for either status, but only accepting and asking for a roll send what
  // they hold.
  const { withValues, valueFields } = useBarterValues(attempt)
  const [counterCopper, setCounter] = useState(100)
  const [showReason, setShowReason] = useState(false)
  const { commandId } = useCommandId(`${attemptId} ${revision}`)

  // Hands back the command's outcome, with `ended` added when there is a table to read it from.
  const resolve = async (action: Resolution['action'], fields: Partial<Resolution> = {}) => {
    const outcome = await runCommand({
      kind: 'npc-barter-resolve',
      id: commandId,
      attemptId,
      revision,
      action,
      ...fields,
    })
    // Must be read after the await: `table` and `attempt` in this closure date from the render in
    // which the button was pressed.
    const now = getSnapshot().table
    const answered = attemptOf(now, attemptId)
    // `roll` is the one from before the command, so dice are published only if this answer brought
    // them. Confirming an attempt that was rolled earlier throws nothing again, and accepting
    // without a roll gives no event at all.
    const thrown = !roll && answered && barterRollEvent(answered, character)
    if (thrown) publishRoll(thrown)
    // What the dice decide is known only now.
    return { ...outcome, ...(now && { ended: decidedOutcome(now, props.row) }) }
  }

  const odds = `Fairness: ${formatFairness(quote)} · DC ${quote.dc} · ${formatChance(quote.chance)}`
  // Meeting the DC is enough: 13 against DC 13 reads "accepted", 12 reads "refused". Both stay
  // provisional until the DM confirms.
  const result = roll
    ? `Rolled ${roll.total} against DC ${quote.dc}: ${roll.total >= quote.dc ? 'accepted' : 'refused'}, if you confirm`
    : 'Accepted without a roll, if you confirm'
  // The same card takes two sets of answers. For a result to confirm, the deny button means
  // overruling and demands a reason; for the rest it means declining, and the roll and the
  // counter-offer become extra answers. `as const` keeps `denyReason` the literal 'required'
  // instead of a plain string.
  const answers =
    status === 'confirm'
      ? ({
          approveLabel: 'Confirm the result',
          onApprove: () => resolve('confirm'),
          denyLabel: 'Overrule the roll',
          denyReason: 'required',
          denyReasonLabel: 'Reason',
          denyExtra: (
            <CheckboxRow label="Show the reason to the player" checked={showReason} onChange={setShowReason} />
          ),
          // The reason is typed in the shared card and comes in as an argument, while the tick
          // beside it lives in this component's state.
          onDeny: (reason: string) => resolve('overrule', { reason, showReason }),
        } as const)
      : {
          approveLabel: 'Accept as offered',
          onApprove: () => resolve('accept', withValues),
          denyLabel: 'Deny',
          onDeny: () => resolve('decline'),
          otherAnswers: [
            { label: 'Ask the server to roll', onAnswer: () => resolve('roll', withValues) },
            {
              label: 'Send counter-offer',
              // A counter is sent as whole copper and at least 1: 25.9 becomes 25, and 0.4 becomes
              // 1.
              onAnswer: () => resolve('counter', { counterCopper: Math.max(1, Math.trunc(counterCopper)) }),
            },
          ],
        }
  return (
    <ReviewDecisionCard
      {...props}
      {...answers}
      label="Barter"
      what={
        <>
          Offers {npc} <strong>{offerSummary(give)}</strong> for <strong>{offerSummary(ask)}</strong>
          {status === 'queued' && <small>{odds}</small>}
          {status === 'confirm' && <small>{result}</small>}
        </>
      }
      receiptLabel="Open Trading & Barter"
    >
      <div className="grid gap-3" data-every-tap>
        <GoodsInTruth sides={[give, ask]} />
        {valueFields}
        {status === 'queued' && (
          <label className="barter-counter">
            <span>Counter: extra coins (copper)</span>
            <CoinInput min={10} max={1_000_000_000} value={counterCopper} onChange={setCounter} />
          </label>
        )}
        <Disclosure summary={`What ${character} saw, and what ${npc} thinks of it`} variant="inline">
          <div className="barter-ask-parts">
            <ConversationLog npc={npc} character={character} lines={barterAttemptLines(attempt, character)} />
            <BarterQuoteFacts attempt={attempt} character={character} npc={npc} />
          </div>
        </Disclosure>
      </div>
    </ReviewDecisionCard>
  )
}

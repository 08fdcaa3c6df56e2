/*
 * Lets the DM answer one waiting barter attempt, and lends the review list two of its parts: the
 * hook that asks for missing values and the panel with the quote's figures. The attempt's status
 * picks the controls: a queued offer can be rolled, accepted, countered or declined, and otherwise
 * a result is confirmed or overruled. The card's answers all pass through `resolve`, which sends a
 * single `npc-barter-resolve` command with the revision the card was drawn from. Asking for a roll
 * also marks the attempt in the shared set of new-rolls.ts, so that its dice are shown when the
 * rolled attempt arrives.
 */
import { type ReactNode, useRef, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readLot } from '#model/rules/npcs/barter/trade-side.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { GoodsInTruth } from '#shell/review/goods-in-truth.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { reportFault } from '#ui/controls/report-fault.ts'
import { TextField } from '#ui/controls/text-field.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { ConversationLog } from '../talk/conversation-log.tsx'
import { barterAttemptLines, formatChance, formatFairness, signedBonus } from '../talk/lines.ts'
import '../people/people.css'
import { dropForcedThrow, forceThrow } from './new-rolls.ts'

/**
 * The name is looked up in the table each time, so an attempt whose purse can't be found still
 * gets a readable title.
 */
export const barterCharacter = (table: CampaignTable, { purseId }: NpcBarterAttempt) =>
  findById(table.purses, purseId)?.name ?? 'Former character'

/**
 * Narrowed out of the union of commands, so that the actions and extra fields used below are
 * checked against what the command itself declares.
 */
type Resolution = Extract<DeviceCommand, { kind: 'npc-barter-resolve' }>

interface BarterResolveCardProps {
  table: CampaignTable
  attempt: NpcBarterAttempt
  /**
   * Undefined when the table has no such NPC. The card then says "NPC" and can still be answered,
   * since the command names the attempt and not the NPC.
   */
  npc: Npc | undefined
}

/** An offer that waits for the DM, with what the player saw and what the NPC thinks of it. */
export function BarterResolveCard({ table, attempt, npc }: BarterResolveCardProps) {
  const { id: attemptId, revision, status, counterCopper = 0 } = attempt
  const character = barterCharacter(table, attempt)
  const { withValues, valueFields } = useBarterValues(attempt)
  // Starts from a counter already on the attempt, or from 100 without one: a missing counter
  // becomes 0, and `0 || 100` gives 100. A stored 4 is raised to 10, the least the input takes.
  // Only the first render reads this, so a later change to the attempt doesn't overwrite what the
  // DM typed.
  const [counter, setCounter] = useState(Math.max(10, counterCopper || 100))
  // The attempt's id is part of the form's name, so several open cards don't share one reason.
  const edit = useDraft({
    form: `barter-answer/${attemptId}`,
    subject: 'barter answer',
    blank: () => ({ reason: '', showReason: false }),
  })
  const { reason, showReason } = edit.draft
  const isWide = useMediaQuery('(width > 40rem)')
  // The key includes the revision, which ties the id to one state of the attempt.
  const { commandId, renew } = useCommandId(`${attemptId} ${revision}`)
  const form = useCommandForm({ done: '', failed: 'The action failed.' })
  const card = useRef<HTMLElement>(null)
  // `fields` holds what only some actions send: values, a counter or a reason. It is spread last
  // into the command, after the fields common to all answers.
  const resolve = async (action: Resolution['action'], fields: Partial<Resolution> = {}) => {
    // Declining sends nothing from the number fields, so a faulty entry there must not hold it up.
    // For the other actions a reported fault ends the answer before anything is marked or sent.
    if (action !== 'decline' && reportFault(card.current)) return
    // Marked before sending, because the rolled attempt may reach the table while `send` is still
    // awaited, and the queue looks for the mark at that moment.
    if (action === 'roll') forceThrow(attemptId)
    const isDone = await form.send(
      () => ({ kind: 'npc-barter-resolve', id: commandId, attemptId, revision, action, ...fields }),
      () => {
        // Runs with the answer done: a further one needs an id of its own, and the typed reason
        // has served its purpose.
        renew()
        edit.discard()
      },
    )
    // Takes the mark back when no answer went through, or it would wait in the set for some later
    // roll. For actions other than a roll there is usually nothing to delete, which does no harm.
    // After a success `newRollsToThrow` removes it.
    if (!isDone) dropForcedThrow(attemptId)
  }
  return (
    <article ref={card} aria-label={`${character} and ${npc?.name ?? 'NPC'}`} className="barter-ask">
      <div className="barter-ask-parts">
        <Disclosure summary="What the player saw" variant="inline" open={isWide}>
          <ConversationLog
            npc={npc?.name ?? 'NPC'}
            character={character}
            lines={barterAttemptLines(attempt, character)}
          />
        </Disclosure>
        <BarterQuoteFacts attempt={attempt} character={character} npc={npc?.name ?? 'NPC'} />
      </div>
      <GoodsInTruth sides={[attempt.give, attempt.ask]} />
      <fieldset disabled={form.isBusy} className="grid gap-3">
        {valueFields}
        {status === 'queued' ? (
          <div className="barter-acts">
            <Button onClick={() => resolve('roll', withValues)}>Ask the server to roll</Button>
            <Button variant="secondary" onClick={() => resolve('accept', withValues)}>
              Accept as offered
            </Button>
            <label className="barter-counter">
              <span>Counter: extra coins (copper)</span>
              <CoinInput min={10} max={1_000_000_000} value={counter} onChange={setCounter} />
            </label>
            <Button
              variant="secondary"
              onClick={() => resolve('counter', { counterCopper: Math.max(1, Math.trunc(counter)) })}
            >
              Send counter-offer
            </Button>
            <Button variant="outline" className="ml-auto" onClick={() => resolve('decline')}>
              Decline
            </Button>
          </div>
        ) : (
          <>
            <TextField label="Reason, if you overrule" maxLength={1000} {...edit.field('reason')} />
            <CheckboxRow label="Show the reason to the player" {...edit.tick('showReason')} />
            <DraftNotice of={edit} />
            <div className="barter-acts">
              <Button onClick={() => resolve('confirm')}>Confirm the result</Button>
              <Button variant="outline" onClick={() => resolve('overrule', { reason, showReason })}>
                Overrule the roll
              </Button>
            </div>
          </>
        )}
      </fieldset>
      <ErrorLine>{form.error}</ErrorLine>
    </article>
  )
}

/** What goods are worth to the NPC of which only their player says it: the DM sets it for this deal. */
export function useBarterValues({ give }: NpcBarterAttempt): {
  withValues: Pick<Resolution, 'values'>
  valueFields: ReactNode
} {
  // Holds just the values the DM has changed, by holding id; the others fall back to the recorded
  // unit price, both in the input and in the command.
  const [values, setValues] = useState<Readonly<Record<string, number>>>({})
  const unpriced = give.items.flatMap(({ holdingId, before }) => {
    const lot = readLot(before)
    return lot?.valueSource === 'player' ? [{ holdingId, lot }] : []
  })
  // All such lots are sent, touched or not, in whole copper and never below zero: 12.7 becomes 12,
  // -3 becomes 0, and an untouched lot recorded at 40 is sent as 40.
  const valued = unpriced.map(({ holdingId, lot }) => ({
    holdingId,
    copper: Math.max(0, Math.trunc(values[holdingId] ?? lot.unitCopper)),
  }))
  // Without such goods the object is empty, so that spreading it adds no `values` key to the
  // command.
  return {
    withValues: valued.length > 0 ? { values: valued } : {},
    valueFields: unpriced.map(({ holdingId, lot: { name, unitCopper } }) => (
      <label key={holdingId} className="barter-counter">
        <span>
          Value {name} for this deal (copper each; recorded {formatCopper(unitCopper)})
        </span>
        <CoinInput
          max={1_000_000_000}
          value={values[holdingId] ?? unitCopper}
          onChange={(value) => setValues({ ...values, [holdingId]: value })}
        />
      </label>
    )),
  }
}

interface QuoteFactsProps {
  attempt: NpcBarterAttempt
  character: string
  npc: string
}

/** What the NPC thinks of an offer, for the DM alone. */
export function BarterQuoteFacts({ attempt: { quote }, character, npc }: QuoteFactsProps) {
  // These figures come from the quote kept on the attempt and aren't worked out again here, so a
  // value typed into the card's fields doesn't move them.
  const { received, given, dc, bonus, advantage, chance, reasons } = quote
  return (
    <div className="sheet barter-facts" data-tone="paper">
      <p className="small hint">DM only · {npc}’s view</p>
      <dl className="lines">
        <FactRow label="NPC receives">
          <Worth copper={received} ruled />
        </FactRow>
        <FactRow label="NPC gives">
          <Worth copper={given} ruled />
        </FactRow>
        <FactRow label="Fairness">{formatFairness(quote)}</FactRow>
        <FactRow label="Check">
          DC {dc} · {character} {signedBonus(bonus).replace(' ', '')} · {advantage} · {formatChance(chance)}
        </FactRow>
      </dl>
      {reasons.length > 0 && <p className="people-words">{reasons.join(' ')}</p>}
    </div>
  )
}

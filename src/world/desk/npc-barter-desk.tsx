/*
 * Shows the bartering with NPCs at the desk: the offers that wait for the DM, a paged log of
 * attempts, the conversations as they went and the form for the rules. All of it draws on the
 * attempts in the world's journal; the log and the conversations turn their order round to put the
 * latest first. The seat's role decides what is seen: the DM gets everything, a player the
 * conversations of their own purses. `BarterQueue` also watches the attempts for new dice and
 * publishes them, remembering between renders which rolls it has seen.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { formatCampaignMinute } from '#model/base/campaign-time-text.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { noTradeReason, npcTradesAlone } from '#model/rules/npcs/barter/barter-lines.ts'
import { npcOf } from '#model/rules/npcs/barter/barter-table.ts'
import { countsAsFailedTry, readNpcBarter } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { publishRoll } from '#platform/roll-bus.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { WorldActionButton } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { ConversationLog } from '../talk/conversation-log.tsx'
import { barterAttemptLines, formatFairness, signedBonus } from '../talk/lines.ts'
import { attemptStatusLabels } from './barter-labels.ts'
import { barterCharacter, BarterResolveCard } from './barter-resolve-card.tsx'
import { BarterRulesForm } from './barter-rules-form.tsx'
import { barterRollEvent, newRollsToThrow } from './new-rolls.ts'
import '../people/people.css'
import './desk.css'

/** Players don't have the records of people elsewhere, but know the names of those whom they offered something. */
const npcName = ({ purses }: CampaignTable, { npcId }: NpcBarterAttempt) =>
  findById(purses, npcId)?.name ?? 'Former NPC'

/** Offers to NPCs that the DM has to answer. */
export function waitingAttempts({ journal }: CampaignTable): readonly NpcBarterAttempt[] {
  // Two states wait for the DM: an offer that nobody has answered yet, and a result that still has
  // to be confirmed or overruled. The journal's order is kept, and the queue opens the first of
  // them.
  return readNpcBarter(readWorld(journal.world)).attempts.filter(
    ({ status }) => status === 'queued' || status === 'confirm',
  )
}

interface NpcBarterDeskProps {
  table: CampaignTable
  /** Stands there, whatever else does. */
  wayToNpcs: ReactNode
}

/** What was said when haggling with NPCs, and for the DM, the rules. */
export function NpcBarterDesk({ table, wayToNpcs }: NpcBarterDeskProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const world = readWorld(table.journal.world)
  const { rules, revision, attempts } = readNpcBarter(world)
  // A player gets just the link when there is nothing to show and nobody to barter with. One NPC
  // that trades alone is enough to bring up the section, even before the first offer.
  if (!isDm && attempts.length === 0 && !world.npcs.some(npcTradesAlone)) return wayToNpcs
  // The seat's purses decide, so a player with two characters sees the offers of both.
  const shown = isDm ? attempts : attempts.filter(({ purseId }) => seat.purseIds.includes(purseId))
  return (
    <section aria-label="NPC barter" className="barter-npcs">
      <div className="section-head">
        <h2 className="subheading">NPC barter</h2>
        {wayToNpcs}
      </div>
      <p className="small hint">
        Talk to a nearby NPC (People & NPCs) to barter in conversation. NPCs with a player controller keep the trading
        table above.
      </p>
      {shown.length > 0 && <NpcBarterHistory table={table} attempts={shown} />}
      {isDm && attempts.length > 0 && <BarterActivity table={table} attempts={attempts} />}
      {isDm && <BarterRulesForm rules={rules} revision={revision} />}
    </section>
  )
}

interface AttemptsProps {
  table: CampaignTable
  attempts: readonly NpcBarterAttempt[]
}

/** What NPCs were offered, for the DM: the first offer lies open, the others take a line each. */
export function BarterQueue({ table, waiting }: { table: CampaignTable; waiting: readonly NpcBarterAttempt[] }) {
  // All attempts are read here, not only the waiting ones: a roll may settle an attempt and take
  // it out of the queue, and its dice must be shown all the same.
  const { attempts } = readNpcBarter(readWorld(table.journal.world))
  // Undefined until the first look, which tells `newRollsToThrow` to take the rolls already there
  // as seen. It is a ref because a change to it needs no new render.
  const known = useRef<Set<string>>(undefined)
  useEffect(() => {
    // If a and b have rolls on the first look, neither is thrown unless the DM asked for it from
    // this device, and both become known. When c gets its roll later, only c is thrown.
    const next = newRollsToThrow(attempts, known.current)
    // Without this the same dice would count as new at the next change of the table.
    known.current = next.known
    for (const attempt of next.rolled) {
      const roll = barterRollEvent(attempt, barterCharacter(table, attempt))
      if (roll) publishRoll(roll)
    }
  }, [attempts, table])
  // Stands below the effect on purpose: hooks must run in every render, and the last roll may
  // arrive just as the queue empties.
  if (waiting.length === 0) return null
  return (
    <section aria-label="NPC barter queue" className="barter-queue">
      <h2 className="caps">NPC barter queue · {waiting.length} waiting</h2>
      {waiting.map((attempt, index) => {
        // May find nothing; the card copes with that, and the title takes its name from the purses
        // instead.
        const npc = npcOf(table, attempt.npcId)
        const status = attemptStatusLabels[attempt.status]
        const isFirst = index === 0
        return (
          // The next one opens where it stands, with what was typed there.
          <FoldSection
            key={attempt.id}
            look="line"
            reveal={isFirst}
            title={
              <span className={isFirst ? 'subheading' : undefined}>
                {barterCharacter(table, attempt)} <span className="arrow">→</span> {npcName(table, attempt)}
                {isFirst && <span className="small hint"> · {status}</span>}
              </span>
            }
            hint={!isFirst && status}
          >
            <BarterResolveCard table={table} attempt={attempt} npc={npc} />
          </FoldSection>
        )
      })}
    </section>
  )
}

/**
 * Rows on one page of the DM's log.
 */
const pageLength = 50

/**
 * Expects at least one attempt, which the caller checks: with none, `pages` would be 0 and `place`
 * -1.
 */
function BarterActivity({ table, attempts }: AttemptsProps) {
  const [page, setPage] = useState(0)
  const pages = Math.ceil(attempts.length / pageLength)
  // Keeps the page within the list if it gets shorter. 120 attempts make pages 0 to 2; if 40
  // remain, a stored page 2 is shown as 0. The buttons step from `place`, so they go on from what
  // is on screen.
  const place = Math.min(page, pages - 1)
  // One message for the whole table: the rows write to it through `onFault`, and the last one to
  // report stands.
  const [fault, setFault] = useState('')
  return (
    <FoldSection look="line" title="NPC barter activity" hint={`${countOf(attempts.length, 'attempt')} · DM only`}>
      <div className="overflow-x-auto">
        <table className="barter-activity">
          <thead>
            <tr>
              <th scope="col">When</th>
              <th scope="col">Character → NPC</th>
              <th scope="col">Fairness</th>
              <th scope="col">Check</th>
              <th scope="col">Outcome</th>
              <th scope="col">
                <span className="read-aloud">Wait</span>
              </th>
            </tr>
          </thead>
          <tbody>
            {attempts
              .toReversed()
              .slice(place * pageLength, (place + 1) * pageLength)
              .map((attempt) => (
                <tr key={attempt.id}>
                  <td>{formatCampaignMinute(attempt.minute)}</td>
                  <td>
                    {barterCharacter(table, attempt)} <span className="arrow">→</span> {npcName(table, attempt)}
                  </td>
                  <td>{formatFairness(attempt.quote, 0)}</td>
                  <td>{checkText(attempt)}</td>
                  <td>{outcomeText(attempt)}</td>
                  <td>
                    {countsAsFailedTry(attempt) && (
                      <ClearWait attempt={attempt} character={barterCharacter(table, attempt)} onFault={setFault} />
                    )}
                  </td>
                </tr>
              ))}
          </tbody>
        </table>
      </div>
      <ErrorLine>{fault}</ErrorLine>
      {pages > 1 && (
        <div className="barter-acts">
          <Button variant="secondary" disabled={place === 0} onClick={() => setPage(place - 1)}>
            Newer
          </Button>
          <span className="self-center">
            Page {place + 1} of {pages}
          </span>
          <Button variant="secondary" disabled={place === pages - 1} onClick={() => setPage(place + 1)}>
            Older
          </Button>
        </div>
      )}
    </FoldSection>
  )
}

/**
 * Lists the dice as they fell and takes the total from the roll instead of adding it up here. With
 * two dice in the brackets the total need not be their sum.
 */
function checkText({ quote: { dc, bonus }, roll }: NpcBarterAttempt): string {
  return roll ? `DC ${dc} · [${roll.dice.join(', ')}] ${signedBonus(bonus)} = ${roll.total}` : 'No roll'
}

function outcomeText({ status, counterCopper, cleared }: NpcBarterAttempt): string {
  // Tests for undefined and not for a falsy value, so a counter of 0 would still be printed.
  const counter = counterCopper === undefined ? '' : ` (+${formatCopper(counterCopper)})`
  return `${attemptStatusLabels[status]}${counter}${cleared ? ' · wait cleared' : ''}`
}

interface ClearWaitProps {
  attempt: NpcBarterAttempt
  character: string
  onFault: (text: string) => void
}

/**
 * Lets the DM lift the wait that a failed try brought. It draws no error itself but hands the text
 * to the table, which has room for it below the rows.
 */
function ClearWait({ attempt: { id, revision }, character, onFault }: ClearWaitProps) {
  // The failure text begins in lower case because it follows the colon in the message below.
  const form = useCommandForm({ done: '', failed: 'try again.' })
  const { error } = form
  // Reports an empty text as well, which clears the message once the error is gone. `onFault`
  // should keep its identity, as a state setter does: a function made anew in each render would
  // run this effect every time.
  useEffect(
    () => onFault(error ? `The wait for ${character} was not cleared: ${error}` : ''),
    [error, character, onFault],
  )
  // Names the revision on show, like the other answers to an attempt. The command is put together
  // during render, so a click sends what belongs to the row as it is drawn.
  const command = answerTo(id, { kind: 'npc-barter-clear-wait', attemptId: id, revision })
  return (
    <Button variant="ghost" disabled={form.isBusy} onClick={() => form.send(() => command)}>
      Clear wait
    </Button>
  )
}

/**
 * Both the number shown at first and the step of "Show more": 10, then 20, then 30.
 */
const shownAtOnce = 10

function NpcBarterHistory({ table, attempts }: AttemptsProps) {
  // Counts from the latest conversation, so a new one appears at the top and pushes the oldest
  // shown out of sight until more are asked for.
  const [count, setCount] = useState(shownAtOnce)
  return (
    <FoldSection look="line" title="NPC conversations" hint={`${countOf(attempts.length, 'barter')} with NPCs`}>
      {attempts
        .toReversed()
        .slice(0, count)
        .map((attempt) => {
          const { id, revision, status, minute } = attempt
          const [character, npc] = [barterCharacter(table, attempt), npcName(table, attempt)]
          // Looked up apart from the name: the purses can still name an NPC that isn't found here.
          // The result picks the hint: not here, answer in the conversation, or the reason why
          // this NPC doesn't trade. The button below works in all three cases, cancelling an offer
          // that is still queued or declining a counter-offer; accepting one is left to the
          // conversation.
          const present = npcOf(table, attempt.npcId)
          return (
            <article key={id} className="barter-ask">
              <h3 className="font-semibold">
                {character} and {npc} · {attemptStatusLabels[status]} · {formatCampaignMinute(minute)}
              </h3>
              <ConversationLog npc={npc} character={character} lines={barterAttemptLines(attempt, character)} />
              {(status === 'countered' || status === 'queued') && (
                <div className="barter-acts">
                  <p className="small hint">
                    {!present
                      ? `${npc} isn’t here now.`
                      : npcTradesAlone(present)
                        ? `Answer this in the conversation with ${npc} (People & NPCs).`
                        : noTradeReason(present)}
                  </p>
                  <WorldActionButton
                    variant="outline"
                    input={{
                      kind: 'npc-barter-decide',
                      attemptId: id,
                      revision,
                      decision: status === 'queued' ? 'cancel' : 'decline-counter',
                    }}
                  >
                    {status === 'queued' ? 'Cancel offer' : 'Decline counter-offer'}
                  </WorldActionButton>
                </div>
              )}
            </article>
          )
        })}
      {attempts.length > count && (
        <Button variant="secondary" onClick={() => setCount(count + shownAtOnce)}>
          Show more
        </Button>
      )}
    </FoldSection>
  )
}

/*
 * Shows the DM the requests still pending at one faction, each with an optional reply and buttons
 * to approve or decline. A row sends its decision as a favor-decision command and, when the send
 * calls back, settles its draft and hands the message up to the list. The list holds that message
 * in its own state because a decided request no longer passes the pending filter, so its row goes
 * away with anything it was showing.
 */
import { useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import type { FavorRequest } from '#model/records/factions/favor-market.ts'
import { factionStanding } from '#model/rules/factions/party-standing.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { nameOrDeparted, useFactionData } from '../use-faction-data.ts'
import { FavorRequestLine, owedText } from './favor-request-line.tsx'

/** What players ask of a faction, for the DM to decide. */
export function FavorRequests({ faction, isInHand }: { faction: Faction; isInHand: boolean }) {
  /** What became of a request that has left the list. */
  const [news, setNews] = useState<ToldOutcome>()
  // A faction without favorRequests counts as having none. Filtering keeps the stored order, so
  // the first pending request sits at place 0 and gets the filled button while the faction is in
  // hand.
  const waiting = (faction.favorRequests ?? []).filter(({ status }) => status === 'pending')
  return (
    <>
      {waiting.length > 0 && (
        <section aria-label="Waiting for you">
          <ul className="faction-asks">
            {waiting.map((request, place) => (
              <FavorRequestDecision
                key={request.id}
                faction={faction}
                request={request}
                isNext={isInHand && place === 0}
                onDecided={setNews}
              />
            ))}
          </ul>
        </section>
      )}
      <FormMessages error="" notice={news} />
    </>
  )
}

interface FavorRequestDecisionProps {
  faction: Faction
  request: FavorRequest
  /** The one in hand has the filled button. */
  isNext: boolean
  /** The request leaves the list, and takes its own messages with it. */
  onDecided: (told: ToldOutcome) => void
}

function FavorRequestDecision({ faction, request, isNext, onDecided }: FavorRequestDecisionProps) {
  const { purses } = useFactionData()
  const { id: requestId, name, kind, cost, characterId } = request
  // Keyed by the request alone, with the same form key as the review card in favor-review.tsx, so
  // both places name the same draft.
  const edit = useTextDraft({ form: `favor-reply/${requestId}`, subject: 'reply to a favor request' })
  const inputs = [faction.id, requestId].join('|')
  // Approving and declining each have their own command state, but either being busy locks the
  // reply and both buttons, so one request can't be sent two answers from this row at once.
  const approval = useLocationCommand(inputs)
  const refusal = useLocationCommand(inputs)
  const isBusy = approval.isBusy || refusal.isBusy
  const who = nameOrDeparted(purses, characterId)
  const { favor } = factionStanding(faction, characterId)
  // Having exactly the cost is enough: 5 Favor covers a cost of 5, while 4 disables the approve
  // button and changes its text. Declining stays possible.
  const isShort = favor < cost

  const decide = async (approve: boolean) => {
    // A reply of blanks only trims to nothing, and the reply key is then left out of the command.
    const words = edit.text.trim()
    // Worded before sending, from the values on screen. With cost 5, Ana's approved request for
    // Tip reads "Approved: Ana spent 5 Favor on Tip.", and an item adds the reminder to hand it
    // over.
    const done = approve ? `Approved: ${who} spent ${cost} Favor on ${name}.${owedText(kind)}` : `Declined: ${name}.`
    const decision = { kind: 'favor-decision', factionId: faction.id, requestId, approve } as const
    const { send } = approve ? approval : refusal
    await send({ ...decision, ...(words && { reply: words }) }, done, (told) => {
      edit.settle()
      onDecided(told)
    })
  }
  return (
    <FavorRequestLine request={request} who={`${who} has ${favor}`} dm>
      <div className="faction-entry-form">
        <TextField label="Reply (optional)" maxLength={500} value={edit.text} disabled={isBusy} onChange={edit.write} />
        <Button
          variant={isNext ? 'primary' : 'secondary'}
          aria-label={isShort ? undefined : `Approve: ${name}`}
          disabled={isBusy || isShort}
          onClick={() => void decide(true)}
        >
          {isShort ? 'Not enough Favor' : 'Approve'}
        </Button>
        <Button variant="outline" aria-label={`Decline: ${name}`} disabled={isBusy} onClick={() => void decide(false)}>
          Decline
        </Button>
      </div>
      <DraftNotice of={edit} />
      <FormMessages error={approval.error || refusal.error} notice="" />
    </FavorRequestLine>
  )
}

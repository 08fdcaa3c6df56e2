import { useState } from 'react'
import type { Faction } from '#model/records/factions/faction.ts'
import type { FavorRequest } from '#model/records/factions/favor-market.ts'
import { factionStanding } from '#model/rules/factions/party-standing.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { characterNameOr, useFactionData } from '../use-faction-data.ts'
import { FavorEntryCard } from './favor-entry-card.tsx'
import { FavorEntryEditor } from './favor-entry-editor.tsx'
import { FavorRequestLine } from './favor-request-line.tsx'

/** What a faction does for those whom it owes: the DM keeps the list, and decides what is asked for. */
export function DmFavorMarket({ faction }: { faction: Faction }) {
  const { characters, purses } = useFactionData()
  /** What became of a request or an entry that has left its list. */
  const [news, setNews] = useState('')
  const { favorMarket: entries = [], favorRequests: requests = [] } = faction
  const waiting = requests.filter(({ status }) => status === 'pending')
  const decided = requests.filter(({ status }) => status !== 'pending').toReversed()
  const count = `${entries.length} ${entries.length === 1 ? 'entry' : 'entries'}`
  return (
    <FoldSection
      title="Favor market"
      hint={waiting.length > 0 ? `${count} · ${waiting.length} waiting` : count}
      defaultOpen={waiting.length > 0}
    >
      <div className="favor-market">
        <p className="small hint faction-words">
          What this faction offers for Favor. There are no default entries: add your own, or start from a template and
          edit it. Players ask; you approve (the Favor is spent then) or decline. An item moves nothing by itself: hand
          it over with Add loot.
        </p>
        {waiting.length > 0 && (
          <section aria-label="Waiting for you">
            <h3 className="caps">Waiting for you</h3>
            <ul className="favors">
              {waiting.map((request) => (
                <FavorRequestDecision key={request.id} faction={faction} request={request} onDecided={setNews} />
              ))}
            </ul>
          </section>
        )}
        <FormMessages error="" notice={news} />
        {entries.length === 0 && <p className="small hint">No entries yet.</p>}
        {entries.length > 0 && (
          <ul className="favors">
            {entries.map((entry) => (
              <FavorEntryCard
                key={entry.id}
                faction={faction}
                entry={entry}
                characters={characters}
                onRemoved={setNews}
              />
            ))}
          </ul>
        )}
        <div>
          <FoldSection title="Add an entry">
            <FavorEntryEditor faction={faction} entry={null} />
          </FoldSection>
          {decided.length > 0 && (
            <FoldSection title="Decided requests and purchases" hint={`${decided.length} kept as history`}>
              <ul className="favors">
                {decided.map((request) => (
                  <FavorRequestLine
                    key={request.id}
                    request={request}
                    who={characterNameOr(purses, request.characterId)}
                    dm
                  />
                ))}
              </ul>
            </FoldSection>
          )}
        </div>
      </div>
    </FoldSection>
  )
}

interface FavorRequestDecisionProps {
  faction: Faction
  request: FavorRequest
  /** The request leaves the list, and takes its own messages with it. */
  onDecided: (notice: string) => void
}

function FavorRequestDecision({ faction, request, onDecided }: FavorRequestDecisionProps) {
  const { purses } = useFactionData()
  const { id: requestId, name, cost, characterId } = request
  const [reply, setReply] = useState('')
  const inputs = [faction.id, requestId].join('|')
  const approval = useLocationCommand(inputs)
  const refusal = useLocationCommand(inputs)
  const isBusy = approval.isBusy || refusal.isBusy
  const who = characterNameOr(purses, characterId)
  const { favor } = factionStanding(faction, characterId)
  const isShort = favor < cost

  const decide = async (approve: boolean) => {
    const words = reply.trim()
    const done = approve ? `Approved: ${who} spent ${cost} Favor on ${name}.` : `Declined: ${name}.`
    const decision = { kind: 'favor-decision', factionId: faction.id, requestId, approve } as const
    const { send } = approve ? approval : refusal
    await send({ ...decision, ...(words && { reply: words }) }, done, onDecided)
  }
  return (
    <FavorRequestLine request={request} who={`${who} has ${favor}`} dm>
      <div className="favor-form">
        <FormField label="Reply (optional)">
          <TextInput
            maxLength={500}
            value={reply}
            disabled={isBusy}
            onChange={(event) => setReply(event.currentTarget.value)}
          />
        </FormField>
        <Button
          variant="secondary"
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
      <FormMessages error={approval.error || refusal.error} notice="" />
    </FavorRequestLine>
  )
}

/*
 * Lets a player spend a character's Favor with a faction: it lists what is on offer, sends
 * requests to the DM, and shows earlier requests with a way to withdraw pending ones. The
 * character chosen at the top decides whose Favor is compared with each cost and whose id goes
 * into a new request. Sending a request doesn't touch the Favor shown here; that figure is read
 * from the faction's standing on each render. Each offer and each past request has its own command
 * state, so their errors and notices stay apart.
 */
import { useState } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import type { FavorMarketEntry, FavorRequest } from '#model/records/factions/favor-market.ts'
import { factionStanding } from '#model/rules/factions/party-standing.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { nameOrDeparted } from '../use-faction-data.ts'
import { favorKindLabels, FavorRequestLine } from './favor-request-line.tsx'

interface PlayerFavorMarketProps {
  faction: Faction
  characters: readonly Purse[]
}

/** What a faction does for those whom it owes, and what the player's characters asked for. */
export function PlayerFavorMarket({ faction, characters }: PlayerFavorMarketProps) {
  const [chosen, setChosen] = useState('')
  // A choice that matches no character, as before anyone is picked or after the chosen one has
  // left the list, falls back to the first. With no characters at all this is undefined.
  const asking = characters.find(({ id }) => id === chosen) ?? characters[0]
  const { favorMarket: entries = [], favorRequests: requests = [] } = faction
  // The section disappears when nobody can ask, or when there is neither an offer nor a past
  // request. Past requests alone keep it open, with a line saying that nothing is on offer.
  if (!asking || entries.length + requests.length === 0) return null
  const favorOf = (purse: Purse) => factionStanding(faction, purse.id).favor
  const isOneOfMany = characters.length > 1
  // Requests are shown last first, through a reversed copy that leaves the faction's own array
  // untouched. Names are added to them only when the player has more than one character, since
  // otherwise they could only be one person's.
  return (
    <FoldSection look="line" title="Favor market" hint={`${entries.length} on offer · ${favorOf(asking)} Favor`}>
      <p className="small hint">
        Ask for something with your Favor. The DM decides; Favor is spent only when they approve.
      </p>
      {isOneOfMany && (
        <div className="max-w-sm">
          <SelectField
            label="Asking as"
            options={characters.map((purse) => ({
              value: purse.id,
              label: `${purse.name} (${favorOf(purse)} Favor)`,
            }))}
            value={asking.id}
            onChange={setChosen}
          />
        </div>
      )}
      {entries.length === 0 && <p className="small hint">Nothing on offer right now.</p>}
      {entries.length > 0 && (
        <ul className="faction-entries">
          {entries.map((entry) => (
            <FavorRequestForm
              key={entry.id}
              faction={faction}
              entry={entry}
              character={asking}
              favor={favorOf(asking)}
            />
          ))}
        </ul>
      )}
      {requests.length > 0 && (
        <section aria-label="Your requests and purchases">
          <h3 className="caps">Your requests and purchases</h3>
          <ul className="faction-entries">
            {requests.toReversed().map((request) => (
              <FavorWithdrawButton
                key={request.id}
                faction={faction}
                request={request}
                name={isOneOfMany ? nameOrDeparted(characters, request.characterId) : undefined}
              />
            ))}
          </ul>
        </section>
      )}
    </FoldSection>
  )
}

interface FavorRequestFormProps {
  faction: Faction
  entry: FavorMarketEntry
  character: Purse
  /** What the faction owes the character. */
  favor: number
}

function FavorRequestForm({ faction, entry, character, favor }: FavorRequestFormProps) {
  const { id: entryId, name, cost, kind, available, description } = entry
  // The character is part of the key because the same form stays mounted when “Asking as” changes:
  // each character has a separate note for each offer.
  const edit = useTextDraft({ form: `favor/${entryId}/${character.id}`, subject: 'note to the DM' })
  const { isBusy, error, notice, send } = useLocationCommand([faction.id, entryId, character.id, edit.text].join('|'))
  // Equal is enough: with 5 Favor a cost of 5 can be asked for, with 4 the button reads “Needs 5
  // Favor”.
  const isShort = favor < cost
  // The same offer can be asked for repeatedly, so only this character's last request for it in
  // list order counts.
  const last = faction.favorRequests?.findLast(
    (request) => request.entryId === entryId && request.characterId === character.id,
  )
  // Approved, declined and withdrawn all count as decided. The notice that the request was sent is
  // then dropped, because the request's own line shows its status; errors still appear.
  const isDecided = last !== undefined && last.status !== 'pending'
  const ask = async () => {
    const words = edit.text.trim()
    // The cost the player was shown travels with the request, along with who asks and for which
    // entry.
    const wish = { factionId: faction.id, entryId, characterId: character.id, cost }
    const isSent = await send(
      { kind: 'favor-request', ...wish, ...(words && { note: words }) },
      'Request sent to the DM.',
    )
    // The note is settled only once the command has gone through; after a failure it stays in the
    // field for another try.
    if (isSent) edit.settle()
  }
  // An unavailable offer keeps its name, cost and description but loses the form. The submit
  // handler checks for too little Favor itself, besides the disabled button, so a submit that gets
  // past the button sends nothing.
  return (
    <li className="list-line faction-entry">
      <div className="faction-entry-text">
        <p className="faction-name">
          {name} {!available && <Badge>Not available now</Badge>}
        </p>
        <p className="small hint figure">
          {cost} Favor · {favorKindLabels[kind]}
        </p>
        {description && <p className="small max-w-160 whitespace-pre-line">{description}</p>}
      </div>
      {available && (
        <Form aria-label={name} className="faction-entry-form" onSend={() => !isShort && ask()}>
          <TextField
            label="Note to the DM (optional)"
            maxLength={500}
            value={edit.text}
            disabled={isBusy}
            onChange={edit.write}
          />
          <Button type="submit" variant="secondary" disabled={isBusy || isShort}>
            {isBusy ? 'Sending…' : isShort ? `Needs ${cost} Favor` : 'Ask for this'}
          </Button>
        </Form>
      )}
      <DraftNotice of={edit} />
      {/* What came of it stands below. */}
      <FormMessages error={error} notice={isDecided ? '' : notice} />
    </li>
  )
}

/**
 * The name is passed only when the player has several characters to tell apart.
 */
interface FavorWithdrawButtonProps {
  faction: Faction
  request: FavorRequest
  name?: string | undefined
}

/**
 * Draws one past request, with the withdraw button only while it is pending. The messages sit
 * outside that condition, so the notice can still show once the status has changed and the button
 * is gone.
 */
function FavorWithdrawButton({ faction, request, name }: FavorWithdrawButtonProps) {
  const { isBusy, error, notice, send } = useLocationCommand([faction.id, request.id].join('|'))
  const withdraw = () =>
    send({ kind: 'favor-withdraw', factionId: faction.id, requestId: request.id }, 'Request withdrawn.')
  return (
    <FavorRequestLine request={request} who={name}>
      {request.status === 'pending' && (
        <Button
          variant="ghost"
          aria-label={`Withdraw: ${request.name}`}
          disabled={isBusy}
          onClick={() => void withdraw()}
        >
          Withdraw
        </Button>
      )}
      <FormMessages error={error} notice={notice} />
    </FavorRequestLine>
  )
}

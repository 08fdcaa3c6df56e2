import { useState } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import type { FavorMarketEntry } from '#model/records/factions/favor-market.ts'
import { factionStanding } from '#model/rules/factions/party-standing.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { PurseSelect } from '#ui/controls/purse-select.tsx'
import { useFormToggle } from '../use-form-toggle.ts'
import { FavorEntryEditor } from './favor-entry-editor.tsx'
import { favorKindLabels } from './favor-request-line.tsx'

interface FavorEntryProps {
  faction: Faction
  entry: FavorMarketEntry
  characters: readonly Purse[]
}

interface FavorEntryCardProps extends FavorEntryProps {
  /** The entry leaves the list, and takes its own messages with it. */
  onRemoved: (notice: string) => void
}

/** One thing on offer, with all that the DM knows of it. */
export function FavorEntryCard({ faction, entry, characters, onRemoved }: FavorEntryCardProps) {
  const { id: entryId, name, description, cost, kind, hidden, available, secret, note } = entry
  const { isOpen, toggle, close, button, setDirty } = useFormToggle('favor')
  const removal = useLocationCommand([faction.id, entryId, faction.revision].join('|'))
  const remove = () =>
    removal.send(
      { kind: 'favor-entry', factionId: faction.id, revision: faction.revision, entryId, entry: null },
      'Entry removed. Requests already made keep its name.',
      onRemoved,
    )
  return (
    <li className="favor">
      <div className="favor-text">
        <p className="favor-name">
          {name} {hidden && <Badge>Hidden from players</Badge>} {!available && <Badge>Not available now</Badge>}
        </p>
        <p className="small hint figure">
          {cost} Favor · {favorKindLabels[kind]}
        </p>
        {description && <p className="small favor-words">{description}</p>}
        {secret && <p className="small favor-words">Revealed to the buyer: {secret}</p>}
        {note && <p className="small hint favor-words">{note}</p>}
      </div>
      {characters.length > 0 && <PurchaseForm faction={faction} entry={entry} characters={characters} />}
      <div className="favor-actions">
        <Button
          ref={button}
          variant="ghost"
          aria-label={`${isOpen ? 'Close edit' : 'Edit'}: ${name}`}
          aria-pressed={isOpen}
          onClick={() => void toggle()}
        >
          {isOpen ? 'Close edit' : 'Edit'}
        </Button>
        <Button variant="remove" aria-label={`Remove: ${name}`} disabled={removal.isBusy} onClick={() => void remove()}>
          Remove
        </Button>
      </div>
      <FormMessages error={removal.error} notice="" />
      {isOpen && (
        <div className="faction-edit">
          <FavorEntryEditor faction={faction} entry={entry} onDone={close} onDirty={setDirty} />
        </div>
      )}
    </li>
  )
}

/** Records what was agreed at the table, without a request. */
function PurchaseForm({ faction, entry, characters }: FavorEntryProps) {
  const { id: entryId, cost } = entry
  const [chosen, setChosen] = useState('')
  const buyer = chosenOrOnly(characters, chosen)
  const { isBusy, error, notice, send } = useLocationCommand([faction.id, entryId, buyer?.id, cost].join('|'))
  if (characters.length === 0) return null
  const record = (buyer: { id: string; name: string }) =>
    send(
      { kind: 'favor-purchase', factionId: faction.id, entryId, characterId: buyer.id, cost },
      `Recorded: ${buyer.name} spent ${cost} Favor.`,
    )
  return (
    <form
      aria-label={`Record a purchase of ${entry.name}`}
      className="favor-form"
      onSubmit={(event) => {
        event.preventDefault()
        if (buyer) void record(buyer)
      }}
    >
      <FormField label="Record a purchase for">
        <PurseSelect
          purses={characters}
          describe={({ id, name }) => `${name} (${factionStanding(faction, id).favor} Favor)`}
          value={buyer?.id}
          disabled={isBusy}
          onChange={setChosen}
        />
      </FormField>
      <Button type="submit" variant="secondary" disabled={isBusy}>
        Record purchase
      </Button>
      <FormMessages error={error} notice={notice} />
    </form>
  )
}

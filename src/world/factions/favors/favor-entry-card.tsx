/*
 * Shows one entry of a favor market to the DM, with a menu to edit it, remove it or record a
 * purchase. Editing and buying open forms inside the list item, each with its own state, so both
 * can be open together. Edits and purchases report within their forms. A removal reports upward
 * through a callback, since the item disappears with the entry; only its error is shown here.
 */
import { useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { askToRemove } from '#ledger/ask-to-remove.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import type { FavorMarketEntry } from '#model/records/factions/favor-market.ts'
import { factionStanding } from '#model/rules/factions/party-standing.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { ActionMenu, MenuItem } from '#ui/menus/action-menu.tsx'
import { useFormToggle } from '../../use-form-toggle.ts'
import { FavorEntryEditor } from './favor-entry-editor.tsx'
import { favorKindLabels, owedText } from './favor-request-line.tsx'

/**
 * What the card and its purchase form both need; each adds its own callback.
 */
interface FavorEntryProps {
  faction: Faction
  entry: FavorMarketEntry
  characters: readonly Purse[]
}

interface FavorEntryCardProps extends FavorEntryProps {
  /** The entry leaves the list, and takes its own messages with it. */
  onRemoved: (told: ToldOutcome) => void
}

/** One thing on offer, with all that the DM knows of it. */
export function FavorEntryCard({ faction, entry, characters, onRemoved }: FavorEntryCardProps) {
  const { id: entryId, name, description, cost, kind, hidden, available, secret, note } = entry
  // `close` ends an edit that was saved, while `toggle` serves the menu and the close button. The
  // editor reports through `setDirty` whether something is unsaved.
  const { isOpen, toggle, close, opener, setDirty } = useFormToggle<HTMLLIElement>('favor')
  const [isBuying, setBuying] = useState(false)
  // The faction's revision is part of the key, so it changes with each new revision, not just with
  // the entry.
  const removal = useLocationCommand([faction.id, entryId, faction.revision].join('|'))
  // Asks first, and sends nothing unless the DM agrees. The question and the command get the same
  // `input`, so what is agreed to is what is sent, with the revision that was current at the
  // click. `entry: null` is what makes it a removal.
  const remove = async () => {
    const input = {
      kind: 'favor-entry',
      factionId: faction.id,
      revision: faction.revision,
      entryId,
      entry: null,
    } as const
    // Whoever bought it goes on reading what they paid for.
    const isBought = faction.favorRequests?.some(
      (request) => request.entryId === entryId && request.status === 'approved',
    )
    // Names what else is lost, apart from the entry. With a secret, a note and an approved
    // request, only “your note” is listed, because the buyer keeps the secret; without such a
    // request both are. A pending or declined request doesn't count as bought.
    const also = [...(secret && !isBought ? ['what is revealed to the buyer'] : []), ...(note ? ['your note'] : [])]
    if (await askToRemove(input, { title: `Remove ${name}?`, named: {}, also }))
      await removal.send(input, 'Entry removed. Requests already made keep its name.', onRemoved)
  }
  return (
    <li ref={opener} tabIndex={-1} className="list-line faction-entry">
      <div className="faction-entry-text">
        <p className="faction-name">
          {name} {hidden && <Badge>Hidden from players</Badge>} {!available && <Badge>Not available now</Badge>}
        </p>
        <p className="small hint max-w-160 whitespace-pre-line">
          {favorKindLabels[kind]}
          {description && ` · ${description}`}
        </p>
        {secret && <p className="small max-w-160 whitespace-pre-line">Revealed to the buyer: {secret}</p>}
        {note && <p className="small hint max-w-160 whitespace-pre-line">DM: {note}</p>}
      </div>
      <p className="figure">
        <strong>{cost}</strong> <span className="small hint">Favor</span>
      </p>
      <ActionMenu label={`Actions for ${name}`}>
        {characters.length > 0 && <MenuItem label="Record a purchase…" onSelect={() => setBuying(true)} />}
        {!isOpen && <MenuItem label="Edit" onSelect={() => void toggle()} />}
        <MenuItem label="Remove" tone="danger" onSelect={() => void remove()} />
      </ActionMenu>
      {isBuying && (
        <PurchaseForm
          faction={faction}
          entry={entry}
          characters={characters}
          onClose={() => {
            // The form closes only by its own button, not after a purchase, so its notice stays
            // readable and another purchase can follow.
            setBuying(false)
            // The button that was pressed goes with the form, and the focus would be lost with it.
            // The list item can take it only because of its `tabIndex` of -1.
            opener.current?.focus()
          }}
        />
      )}
      <FormMessages error={removal.error} notice="" />
      {isOpen && (
        <div className="faction-entry-edit">
          <FavorEntryEditor faction={faction} entry={entry} onDone={close} onDirty={setDirty} />
          <Button variant="ghost" aria-label={`Close edit: ${name}`} onClick={() => void toggle()}>
            Close edit
          </Button>
        </div>
      )}
    </li>
  )
}

/** Records what was agreed at the table, without a request. */
function PurchaseForm({ faction, entry, characters, onClose }: FavorEntryProps & { onClose: () => void }) {
  const { id: entryId, cost } = entry
  const [chosen, setChosen] = useState('')
  // Undefined as long as it isn't settled who buys; `record` then sends nothing.
  const buyer = chosenOrOnly(characters, chosen)
  // Buyer and cost are part of the key, so another character or a changed price makes it a
  // different purchase.
  const { isBusy, error, notice, send } = useLocationCommand([faction.id, entryId, buyer?.id, cost].join('|'))
  // The cost goes along with the ids, so the command carries the price that the DM had on screen.
  // Unlike a removal it carries no revision. For Ana and a cost of 5 the notice begins “Recorded:
  // Ana spent 5 Favor.”, followed by whatever `owedText` adds for this kind of entry.
  const record = async () =>
    buyer &&
    send(
      { kind: 'favor-purchase', factionId: faction.id, entryId, characterId: buyer.id, cost },
      `Recorded: ${buyer.name} spent ${cost} Favor.${owedText(entry.kind)}`,
    )
  return (
    <Form aria-label={`Record a purchase of ${entry.name}`} className="faction-entry-form" onSend={record}>
      <SelectField
        label="Record a purchase for"
        required
        options={characters.map(({ id, name }) => ({
          value: id,
          label: `${name} (${factionStanding(faction, id).favor} Favor)`,
        }))}
        value={buyer?.id}
        disabled={isBusy}
        onChange={setChosen}
      />
      <Button type="submit" variant="secondary" disabled={isBusy}>
        Record purchase
      </Button>
      <Button variant="ghost" onClick={onClose}>
        Close
      </Button>
      <FormMessages error={error} notice={notice} />
    </Form>
  )
}

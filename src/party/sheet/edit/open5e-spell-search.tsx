/*
 * Looks up spells of the open rules by name and edition and turns a chosen hit into a spell in the
 * sheet's own shape. While the seat has no access to spells, only the reason is drawn. A search
 * fills the list of hits; the add button of a hit converts its entry and passes it up through
 * onAdd. Storing the spell is left to the caller.
 */
import { useState } from 'react'
import type { Open5eEdition, Open5eEntry } from '#contract/open-rules/open5e-search.ts'
import { searchCampaignOpen5e } from '#ledger/search-campaign-open5e.ts'
import { useReferenceAccess } from '#ledger/use-reference-access.ts'
import { longSheetText, type SheetSpell, shortSheetText } from '#model/records/characters/character-sheet.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { hideScreenKeyboard } from '#ui/hide-screen-keyboard.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { SavedTick, useSavedTick } from '#ui/messages/saved-tick.tsx'

interface SpellSearchProps {
  onAdd: (spell: SheetSpell) => void
}

/** Finds spells of the open rules for a sheet, while the DM lets this seat look them up. */
export function Open5eSpellSearch({ onAdd }: SpellSearchProps) {
  const { allowed, reason } = useReferenceAccess().access('spells')
  if (!allowed)
    return (
      <p role="status" className="small hint">
        {reason}
      </p>
    )
  return (
    <FoldSection title="Add spells from Open5e">
      <SpellSearch onAdd={onAdd} />
    </FoldSection>
  )
}

function SpellSearch({ onAdd }: SpellSearchProps) {
  const [query, setQuery] = useState('')
  const [edition, setEdition] = useState<Open5eEdition>('srd-2014')
  const [entries, setEntries] = useState<readonly Open5eEntry[]>([])
  const [message, setMessage] = useState('')
  const { isBusy, fault, carryOut } = useAction()

  const search = async () => {
    // A second submit while a search runs is dropped, so that two answers do not compete for the
    // same list.
    if (isBusy) return
    hideScreenKeyboard()
    // The old message goes at once, but the old hits stay until the new answer is in. If the
    // request fails they stay as they were, since setEntries is not reached.
    setMessage('')
    await carryOut(async () => {
      // Only the first page is asked for, which is why further matches lead to advice to narrow
      // the search. Spaces are trimmed for the request alone; the field keeps what was typed.
      const found = await searchCampaignOpen5e({ kind: 'spells', edition, query: query.trim(), page: 1 })
      setEntries(found.entries)
      const none = found.entries.length === 0 ? 'No matching spells. Try a shorter name.' : ''
      setMessage(found.more ? 'More matches available. Narrow your search.' : none)
    })
  }

  return (
    <div className="grid gap-3">
      <Form className="edit-spell-search" onSend={search}>
        <TextField
          label="Find an Open5e spell"
          autoComplete="off"
          enterKeyHint="search"
          maxLength={100}
          value={query}
          onChange={setQuery}
        />
        <Select
          aria-label="Open5e rules edition"
          options={{ 'srd-2014': 'SRD 2014', 'srd-2024': 'SRD 2024' }}
          value={edition}
          onChange={setEdition}
        />
        <Button type="submit" variant="secondary" disabled={isBusy}>
          Search spells
        </Button>
      </Form>
      <p role="status" className="small hint">
        {fault || message}
      </p>
      <ul>
        {entries.map((entry) => (
          <FoundSpell key={`${entry.edition} ${entry.key}`} entry={entry} onAdd={onAdd} />
        ))}
      </ul>
    </div>
  )
}

function FoundSpell({ entry, onAdd }: SpellSearchProps & { entry: Open5eEntry }) {
  const { name, facts, source } = entry
  const { saved, track } = useSavedTick()
  return (
    <li className="edit-found-spell">
      <FantasyIcon entry={entry} size={40} />
      <div>
        <p className="font-semibold">{name}</p>
        <p className="small">{facts.join(' · ')}</p>
        <p className="small hint">{source}</p>
      </div>
      <SavedTick saved={saved} label="Added" />
      <Button
        variant="secondary"
        onClick={() => {
          onAdd(spellOf(entry))
          // onAdd returns nothing to wait for, so the tick gets a promise that is already
          // fulfilled: it tells that the button was pressed, not that the sheet was saved.
          track(Promise.resolve(true))
        }}
      >
        Add {name}
      </Button>
    </li>
  )
}

const levelLabel = 'Spell level:'

/** The spell as a sheet keeps it, with its credit. */
function spellOf({ name, facts, description, attribution, url }: Open5eEntry): SheetSpell {
  // From 'Spell level: 3' the first 12 characters are cut, and Number turns the ' 3' left over
  // into 3. Without such a fact, or with text that is no number, Number gives NaN and the spell is
  // filed at level 0, as a cantrip.
  const level = facts.find((fact) => fact.startsWith(levelLabel))?.slice(levelLabel.length)
  return {
    name: shortSheetText(name),
    level: Number(level) || 0,
    prepared: false,
    description: longSheetText([...facts, description].join('\n\n')),
    formula: '',
    source: `${attribution}\n${url}`,
  }
}

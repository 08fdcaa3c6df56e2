/*
 * Draws the details of one purse and decides who may change them. PurseEditor reads the seat and
 * the room link, works out a single lock from them, and puts the name, control choice and coins in
 * one fieldset that the lock disables as a whole. The portrait and the change form stand outside
 * that fieldset, so they don't follow the lock. NameField keeps what is typed in a draft and
 * writes it to the ledger when the field is left; for a new character it also takes a pasted list
 * of names.
 */
import { useEffect, useRef, useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCoins } from '#model/base/money/money-text.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterControl } from '#model/rules/characters/character-control.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { listHint, pastedNames } from '#shell/pasted-lines.ts'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { SavedTick, useSavedTick } from '#ui/messages/saved-tick.tsx'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import { SamplePeople } from '../sample-people.tsx'
import { WhoReadsSheet } from '../sheet/who-reads-sheet.tsx'
import { CoinFields } from './coin-fields.tsx'
import { MakeChangeForm } from './make-change-form.tsx'
import { PortraitPicker } from './portrait-picker.tsx'
import { RemovePurseButton } from './remove-purse-button.tsx'

/**
 * Loaded through a dynamic import, so the editor can be drawn without waiting for the sheet
 * summary's module. Party funds don't draw it.
 */
const CharacterSheetSummary = lazyPart(
  async () => (await import('../sheet/import/character-sheet-summary.tsx')).CharacterSheetSummary,
  '',
)

/** Everything about one purse: who it is, its coins, and the way to part with it. */
export function PurseEditor({ purse, isNew = false }: { purse: Purse; isNew?: boolean }) {
  const seat = useSeat()
  const { joined, mine, who } = useRoomLink()
  const { updatePurse } = useLedgerActions()
  const estimate = useDollarEstimate()
  // The total also gates the estimate: at 0 copper the condition gives false, filter(Boolean)
  // drops it, and the hint ends after the formatted coins.
  const copper = coinsToCopper(purse.coins)
  const isDm = seat.role === 'dm'
  // A player is locked in every case. A DM is locked only while joined to a room without holding
  // the turn, which is why the hint further down names whose turn it is for a DM and gives the
  // general rule to anybody else.
  const isLocked = !isDm || (joined && !mine)
  const control = characterControl(purse)
  const kind = control === null ? 'Party fund' : control === 'npc' ? 'NPC' : 'Player'
  return (
    <div className="grid grid-cols-1 gap-3 pb-4">
      {isNew && <SamplePeople />}
      <PortraitPicker purse={purse} />
      <fieldset disabled={isLocked} className="grid gap-4">
        <NameField purse={purse} isNew={isNew} />
        <p className="small hint">
          {[kind, formatCoins(purse.coins), copper > 0 && estimate(copper)].filter(Boolean).join(' · ')}
        </p>
        {isDm && purse.kind === 'character' && (
          <SegmentedControl
            label="Who controls this character"
            value={purse.control ?? 'player'}
            onChange={(value) => void updatePurse(purse.id, { control: value })}
            options={{ player: 'Player', npc: 'NPC' }}
          />
        )}
        <WhoReadsSheet purse={purse} />
        <CoinFields purse={purse} />
      </fieldset>
      {(isDm || seat.purseIds.includes(purse.id)) && <MakeChangeForm purse={purse} />}
      {isLocked && (
        <p className="small hint">
          {isDm ? `It is ${who}'s turn.` : 'Direct fund edits are managed by the DM in shared modes.'}
        </p>
      )}
      {isDm && !isLocked && (
        <div className="mt-4 border-t border-line pt-4">
          <RemovePurseButton purse={purse} label={purse.kind === 'party' ? 'Remove party fund' : 'Remove character'} />
        </div>
      )}
      {purse.kind === 'character' && <CharacterSheetSummary purseId={purse.id} />}
    </div>
  )
}

/** Saves when it is left. A new purse's name is selected, to be written over. */
function NameField({ purse, isNew }: { purse: Purse; isNew: boolean }) {
  // The purse's id is part of the form key, so names half typed for two purses don't share a
  // draft.
  const edit = useDraft({ form: `purse-name/${purse.id}`, subject: 'name', stored: { name: purse.name } })
  const { name } = edit.draft
  // Keeps the name the purse had when the field was first drawn, since useState ignores later
  // values. The paste handler compares against it to tell an untouched name from one already typed
  // over.
  const [given] = useState(purse.name)
  const { createCharacters, updatePurse } = useLedgerActions()
  const { saved, track } = useSavedTick()
  const input = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (!isNew) return
    input.current?.select()
    input.current?.scrollIntoView({ block: 'center' })
  }, [isNew])
  // Hands the outcome on, so that track gets the same answer. A save that comes back false leaves
  // the draft unsettled, with the typed name still in it.
  const settleWhenSaved = (isSaved: boolean) => {
    if (isSaved) edit.settle()
    return isSaved
  }
  // Enter blurs the field, so both ways of finishing end here. A name of nothing but spaces
  // discards the draft, and " Scout " over a stored "Scout" writes nothing, because the trimmed
  // text is compared.
  const save = () => {
    const wanted = name.trim()
    if (!wanted) edit.discard()
    else if (wanted !== purse.name) track(updatePurse(purse.id, { name: wanted }).then(settleWhenSaved))
  }
  /** They could only be removed one by one. */
  const addOthers = async (names: readonly string[]) => {
    const title = `Add ${countOf(names.length, 'more character')}?`
    if (await askConfirm({ title, body: `${joinNames(names)}.`, confirmLabel: 'Add all' }))
      await createCharacters(names)
  }
  return (
    <TextField
      label={
        <span className="flex justify-between">
          Name <SavedTick saved={saved} label="Name saved" />
        </span>
      }
      aria-label="Funds name"
      hint={isNew && purse.kind === 'character' && listHint}
      {...edit.field('name')}
      maxLength={160}
      ref={input}
      onPaste={(event) => {
        // Whoever has clicked in it still writes over the name that everybody begins with.
        if (isNew && name === given) event.currentTarget.select()
        // For a purse that isn't new, for a fund, or when no names are found, first is undefined
        // and the browser's own paste goes ahead.
        const [first, ...others] = (isNew && purse.kind === 'character' && pastedNames(event)) || []
        if (!first) return
        // Without this the raw pasted text would land in the field too. Of three pasted names, the
        // first goes into this draft and the other two are asked about; declining them leaves the
        // first in place.
        event.preventDefault()
        edit.change({ name: first })
        void addOthers(others)
      }}
      onBlur={save}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
    />
  )
}

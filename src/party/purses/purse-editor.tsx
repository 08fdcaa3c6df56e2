import { lazy, Suspense, useEffect, useRef } from 'react'
import { useFormDraft } from '#ledger/use-form-draft.ts'
import { useLedgerActions, useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCoins, formatCopper } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { characterControl } from '#model/rules/characters/character-control.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { RemoveButton } from '#ui/controls/remove-button.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { SavedTick, useSavedTick } from '#ui/messages/saved-tick.tsx'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import { CoinFields } from './coin-fields.tsx'
import { MakeChangeForm } from './make-change-form.tsx'
import { PortraitPicker } from './portrait-picker.tsx'

const CharacterSheetSummary = lazy(async () => ({
  default: (await import('../sheet/import/character-sheet-summary.tsx')).CharacterSheetSummary,
}))

/** Everything about one purse: who it is, its coins, and the way to part with it. */
export function PurseEditor({ purse, isNew = false }: { purse: Purse; isNew?: boolean }) {
  const seat = useSeat()
  const { joined, mine } = useRoomLink()
  const { updatePurse, deletePurse } = useLedgerActions()
  const holdings = useLedgerValue((table) => table.holdings) ?? []
  const estimate = useDollarEstimate()
  const copper = coinsToCopper(purse.coins)
  const sheets = useLedgerValue((table) => table.sheets) ?? []
  // A new character begins with an empty sheet.
  const hasWrittenSheet =
    (purse.sheet && purse.sheetRevision !== 0) || sheets.some(({ purseId }) => purseId === purse.id)
  const isDm = seat.role === 'dm'
  const isLocked = !isDm || (joined && !mine)
  const control = characterControl(purse)
  const kind = control === null ? 'Party account' : control === 'npc' ? 'NPC' : 'Player'
  return (
    <div className="purse-body">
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
            onChange={(value) => void updatePurse({ ...purse, control: value })}
            options={[
              { value: 'player', label: 'Player' },
              { value: 'npc', label: 'NPC' },
            ]}
          />
        )}
        <CoinFields purse={purse} />
      </fieldset>
      {(isDm || seat.purseIds.includes(purse.id)) && <MakeChangeForm purse={purse} />}
      {isLocked && <p className="small hint">Direct fund edits are managed by the DM in shared modes.</p>}
      {isDm && !isLocked && (
        <div className="mt-4 border-t border-line pt-4">
          <RemoveButton
            label="Remove account"
            title={`Remove ${purse.name}?`}
            body={removalText(purse, holdings)}
            alwaysAsks={copper > 0 || holdings.some(({ purseId }) => purseId === purse.id) || hasWrittenSheet}
            onRemove={() => void deletePurse(purse.id)}
          />
        </div>
      )}
      {purse.kind === 'character' && (
        <Suspense>
          <CharacterSheetSummary purseId={purse.id} />
        </Suspense>
      )}
    </div>
  )
}

/** What goes with a purse. The last chance to keep a character's belongings is before it is removed. */
function removalText(purse: Purse, holdings: readonly Holding[]): string {
  const items = holdings.filter((holding) => holding.purseId === purse.id).length
  const copper = coinsToCopper(purse.coins)
  const belongings = [items > 0 && `${items} ${items === 1 ? 'item' : 'items'}`, copper > 0 && formatCopper(copper)]
  const summary = belongings.filter(Boolean).join(' and ')
  if (purse.kind !== 'character' || !summary)
    return 'This account and its holdings are deleted. Transaction history is retained.'
  return `${purse.name} has ${summary}. Removing deletes this account and its holdings; transaction history is retained. To keep them for the party, cancel and give them to another account first.`
}

/** Saves when it is left. A new purse's name is selected, to be written over. */
function NameField({ purse, isNew }: { purse: Purse; isNew: boolean }) {
  const { value: name, set, settle } = useFormDraft(purse.name)
  const { updatePurse } = useLedgerActions()
  const { saved, track } = useSavedTick()
  const input = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (!isNew) return
    input.current?.select()
    input.current?.scrollIntoView({ block: 'center' })
  }, [isNew])
  const settleWhenSaved = (isSaved: boolean) => {
    if (isSaved) settle()
    return isSaved
  }
  const save = () => {
    const wanted = name.trim()
    if (!wanted) set(purse.name)
    else if (wanted !== purse.name) track(updatePurse({ ...purse, name: wanted }).then(settleWhenSaved))
  }
  return (
    <FormField
      label={
        <span className="flex justify-between">
          Name <SavedTick saved={saved} label="Name saved" />
        </span>
      }
    >
      <TextInput
        aria-label="Funds name"
        value={name}
        maxLength={160}
        ref={input}
        onChange={({ currentTarget }) => set(currentTarget.value)}
        onBlur={save}
        onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      />
    </FormField>
  )
}

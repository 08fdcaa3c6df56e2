import { useFormDraft } from '#ledger/use-form-draft.ts'
import { useLedgerActions, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { formatCoins } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterControl } from '#model/rules/journal/character-control.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { RemoveButton } from '#ui/controls/remove-button.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { SavedTick, useSavedTick } from '#ui/messages/saved-tick.tsx'
import { CoinFields } from './coin-fields.tsx'
import { MakeChangeForm } from './make-change-form.tsx'
import { PortraitPicker } from './portrait-picker.tsx'

/** Everything about one account: who it is, its coins, and the way to part with it. */
export function PurseEditor({ purse, isNew = false }: { purse: Purse; isNew?: boolean }) {
  const seat = useSeat()
  const { joined, mine } = useRoomLink()
  const { updatePurse, deletePurse } = useLedgerActions()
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
          {kind} · {formatCoins(purse.coins)}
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
            body="This account and its holdings are deleted. Transaction history is retained."
            onRemove={() => void deletePurse(purse.id)}
          />
        </div>
      )}
    </div>
  )
}

/** Saves when it is left. A new account's name is selected, to be written over. */
function NameField({ purse, isNew }: { purse: Purse; isNew: boolean }) {
  const { value: name, set, settle } = useFormDraft(purse.name)
  const { updatePurse } = useLedgerActions()
  const { saved, track } = useSavedTick()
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
    <div>
      <FormField label="Name">
        <TextInput
          aria-label="Funds name"
          value={name}
          maxLength={160}
          ref={(input) => {
            if (isNew && input && input !== document.activeElement && input.value === purse.name) input.select()
          }}
          onChange={({ currentTarget }) => set(currentTarget.value)}
          onBlur={save}
          onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
        />
      </FormField>
      <SavedTick saved={saved} label="Name saved" />
    </div>
  )
}

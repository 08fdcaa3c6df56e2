import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { factionFormDraft, validateFactionForm } from './faction-form.ts'
import { ShopPriceFields, TierFields } from './tier-fields.tsx'
import { useFactionData } from './use-faction-data.ts'
import { useFactionDraft } from './use-faction-draft.ts'

interface FactionEditorProps {
  /** Null for a new one. */
  before: Faction | null
  onDone?: () => void
  onDirty?: (isDirty: boolean) => void
}

/** Adds a faction, or changes what it is called, what it controls and how its view of the party moves prices. */
export function FactionEditor({ before, onDone, onDirty }: FactionEditorProps) {
  const { market, shops } = useFactionData()
  const [newId, setNewId] = useState(randomId)
  const [fault, setFault] = useState('')
  const factionId = before?.id ?? newId
  const { draft, dirty, revision, set, clear } = useFactionDraft(factionFormDraft(before), {
    revision: before?.revision ?? 0,
    subject: 'faction',
    onDirty,
  })
  const { isBusy, error, notice, send } = useLocationCommand(JSON.stringify([factionId, revision, draft]))

  const save = async () => {
    const faction = validateFactionForm(draft, {
      locationIds: new Set(market.locations.map(({ id }) => id)),
      shopIds: new Set(shops.map(({ id }) => id)),
    })
    setFault(typeof faction === 'string' ? faction : '')
    if (typeof faction === 'string') return
    const isSaved = await send(
      { kind: 'faction-save', factionId, revision: before && revision, faction },
      before ? 'Faction saved.' : 'Faction added. It stays hidden from players until you reveal it.',
    )
    if (!isSaved) return
    if (!before) {
      setNewId(randomId())
      clear()
    }
    onDone?.()
  }

  return (
    <form
      aria-label={before ? `Edit ${before.name}` : 'Add a faction'}
      onSubmit={(event) => {
        event.preventDefault()
        void save()
      }}
    >
      <fieldset disabled={isBusy} className="faction-form">
        <div className="faction-fields">
          <div className="faction-wide">
            <FormField label="Name" hint='For example "The Black Hand".'>
              <TextInput
                maxLength={80}
                value={draft.name}
                onChange={(event) => set({ name: event.currentTarget.value })}
              />
            </FormField>
          </div>
          <FormField label="Description (players see it once revealed)">
            <TextArea
              rows={3}
              maxLength={1000}
              value={draft.description}
              onChange={(event) => set({ description: event.currentTarget.value })}
            />
          </FormField>
          <FormField label="Note (DM only)">
            <TextArea
              rows={3}
              maxLength={1000}
              value={draft.note}
              onChange={(event) => set({ note: event.currentTarget.value })}
            />
          </FormField>
          <FormField
            label="Favor per 100 renown gained"
            hint="100: each renown point gained earns 1 Favor. Losing renown never removes Favor."
          >
            <TextInput
              inputMode="numeric"
              value={draft.favorRatePercent}
              onChange={(event) => set({ favorRatePercent: event.currentTarget.value })}
            />
          </FormField>
        </div>

        <fieldset>
          <legend className="caps">Controls</legend>
          <p className="small hint">
            The party's attitude sets prices at these shops, and every shop in these places and their areas.
          </p>
          <Ticks
            options={market.locations.map(({ id }) => ({ id, name: locationLabel(market, id) }))}
            ticked={draft.locationIds}
            onChange={(locationIds) => set({ locationIds })}
          />
          <Ticks options={shops} ticked={draft.shopIds} onChange={(shopIds) => set({ shopIds })} />
          {shops.length === 0 && <p className="small hint">No shops yet.</p>}
        </fieldset>

        <div className="faction-prices">
          <TierFields tiers={draft.tiers} onChange={(tiers) => set({ tiers })} />
          <ShopPriceFields
            tiers={draft.tiers}
            overrides={draft.overrides}
            shops={shops}
            onChange={(overrides) => set({ overrides })}
          />
        </div>
        {/* The form that is being filled in has the filled button. */}
        <Button type="submit" variant={dirty ? 'primary' : 'secondary'} className="justify-self-start">
          {isBusy ? 'Saving…' : before ? 'Save faction' : 'Add faction'}
        </Button>
      </fieldset>
      <FormMessages error={fault || error} notice={notice} />
    </form>
  )
}

interface TicksProps {
  options: readonly { id: string; name: string }[]
  ticked: readonly string[]
  onChange: (ticked: readonly string[]) => void
}

function Ticks({ options, ticked, onChange }: TicksProps) {
  if (options.length === 0) return null
  return (
    <div className="faction-ticks">
      {options.map(({ id, name }) => (
        <CheckboxRow
          key={id}
          label={name}
          checked={ticked.includes(id)}
          onChange={(isTicked) => onChange(isTicked ? [...ticked, id] : ticked.filter((other) => other !== id))}
        />
      ))}
    </div>
  )
}

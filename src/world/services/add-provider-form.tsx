import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { runCommand } from '#ledger/run.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationPathLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { type ServiceProviderKind, serviceProviderKinds } from '#model/records/places/service-kinds.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { isPresentAt } from '#model/rules/services/presence.ts'
import { newServiceProvider } from '#model/rules/services/presets/apply-preset.ts'
import type { ServicePreset } from '#model/rules/services/presets/preset-offers.ts'
import { workshopSpecialties } from '#model/rules/services/presets/workshop-offers.ts'
import { serviceKindLabels } from '#model/rules/services/service-labels.ts'
import { compareNames } from '#platform/compare-names.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { toggledKind } from './npc-service-permissions.tsx'
import { PlaceShopForm } from './place-shop-form.tsx'
import { PresetPicker } from './preset-picker.tsx'

/** The DM gives somebody at a shop something to offer. */
export function AddProviderForm({ shop, table }: { shop: Shop; table: CampaignTable }) {
  const { npcs } = readWorld(table.journal.world)
  const [kind, setKind] = useState<ServiceProviderKind>('temple')
  const [chosenId, setChosenId] = useState('')
  const [specialty, setSpecialty] = useState<string>('Scribe')
  const [preset, setPreset] = useState<ServicePreset>('srd-5.2.1')
  const [switchesOn, setSwitchesOn] = useState(true)
  const [newId, setNewId] = useState(randomId)
  const [newName, setNewName] = useState(npcs.some(({ name }) => name === shop.keeper) ? '' : shop.keeper)
  const { locationId } = shop
  if (!locationId) return <PlaceShopForm shop={shop} table={table} />

  const market = readMarket(table.journal.market)
  const people = npcs
    .map(({ id, name }) => {
      const place = locationPathLabel(market, characterLocationId(table, { id }))
      return { value: id, label: name, detail: place }
    })
    .toSorted((a, b) => compareNames(a.label, b.label))
  const here = npcs.filter(({ id }) => isPresentAt(table, shop.locationId, id))
  // Whoever was already said to do this is the likeliest.
  const likely = here.find(({ services }) => services?.includes(kind)) ?? here[0] ?? npcs[0]
  const npc = findById(npcs, chosenId) ?? likely
  const isNew = chosenId === newId || !npc
  const npcId = isNew ? newId : npc.id
  const isOff = !isNew && !npc.services?.includes(kind)
  return (
    <WorldActionForm
      label="Add service provider"
      submit={async () => {
        if (isNew) {
          const who = { id: newId, name: newName.trim(), description: '', locationId, services: [kind] }
          const added = { ...who, visible: true, barterAllowed: false, controllerPurseId: null }
          await runCommand({ kind: 'npc-create', npc: added, copper: 0, inventory: [] })
          setChosenId(newId)
          setNewId(randomId())
          setNewName('')
        } else if (isOff && switchesOn) {
          const services = toggledKind(npc.services ?? [], kind, true)
          await runCommand({ kind: 'npc-save', before: npc, npc: { ...npc, services } })
        }
        const providerId = `svc-${shop.id}-${kind}-${Date.now().toString(36)}`
        const trade = kind === 'workshop' ? specialty : undefined
        const provider = newServiceProvider({ id: providerId, kind, shop, npcId, preset, specialty: trade })
        return { kind: 'service-provider', providerId, before: null, provider }
      }}
    >
      <div className="service-fields">
        <FormField label="Kind">
          <Select value={kind} onChange={({ currentTarget }) => setKind(currentTarget.value as ServiceProviderKind)}>
            {serviceProviderKinds.map((each) => (
              <option key={each} value={each}>
                {serviceKindLabels[each]}
              </option>
            ))}
          </Select>
        </FormField>
        <div className="field">
          <span className="label">Provider NPC</span>
          <SearchSelect
            label="Provider NPC"
            value={npcId}
            options={[{ value: newId, label: 'Somebody new' }, ...people]}
            onChange={setChosenId}
          />
        </div>
        {isNew && (
          <FormField label="Name" hint="You find them in People & NPCs from then on.">
            <TextInput
              required
              maxLength={160}
              value={newName}
              onChange={({ currentTarget }) => setNewName(currentTarget.value)}
            />
          </FormField>
        )}
        {kind === 'workshop' && (
          <FormField label="Workshop preset">
            <Select value={specialty} onChange={({ currentTarget }) => setSpecialty(currentTarget.value)}>
              {workshopSpecialties.map((each) => (
                <option key={each}>{each}</option>
              ))}
              <option value="">Other (no preset offers)</option>
            </Select>
          </FormField>
        )}
        <div className="service-wide">
          <PresetPicker kind={kind} value={preset} onChange={setPreset} />
        </div>
        <p className="small hint service-wide">
          Must be present at {shop.name}, visible and not on downtime for players to order. Switch on this kind in the
          NPC's record (People & NPCs) as well.
        </p>
        {isOff && (
          <div className="service-wide">
            <CheckboxRow
              label={`Switch on ${serviceKindLabels[kind].toLowerCase()} services for ${npc.name}`}
              checked={switchesOn}
              onChange={setSwitchesOn}
            />
          </div>
        )}
      </div>
    </WorldActionForm>
  )
}

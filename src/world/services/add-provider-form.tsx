/*
 * Lets the DM give somebody at a shop a service to offer, with a preset to start from. A shop
 * without a location shows `PlaceShopForm` first, and the provider form takes over once the
 * location is there. Both forms work alike on submitting: they run the commands that the last one
 * depends on themselves, one after another, and return the last one to `WorldActionForm`. The
 * person is chosen or brought in through `useWorker`, which has to know the chosen kind.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { runCommand } from '#ledger/run.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { ServiceProviderKind } from '#model/records/places/service-kinds.ts'
import { readServices } from '#model/records/places/services-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { isPartyNowhere } from '#model/rules/party/party-groups.ts'
import { newServiceProvider } from '#model/rules/services/presets/apply-preset.ts'
import type { ServicePreset } from '#model/rules/services/presets/preset-offers.ts'
import { workshopSpecialties } from '#model/rules/services/presets/workshop-offers.ts'
import { serviceKindLabels } from '#model/rules/services/service-labels.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { likelyWorker, useWorker, WorkerFields } from '../people/worker-fields.tsx'
import { toggledKind } from './npc-service-permissions.tsx'
import { PresetPicker } from './preset-picker.tsx'

/** The DM gives somebody at a shop something to offer. */
export function AddProviderForm({ shop, table }: { shop: Shop; table: CampaignTable }) {
  const [kind, setKind] = useState<ServiceProviderKind>('temple')
  const [specialty, setSpecialty] = useState<string>('Scribe')
  const [preset, setPreset] = useState<ServicePreset>('srd-5.2.1')
  // Empty until the DM picks somebody. Until then the likely worker is suggested, and may change
  // with the kind.
  const [chosenId, choose] = useState('')
  // Follows the kind that is chosen now; a record without any services counts as switched off.
  const isOn = ({ services }: Pick<Npc, 'services'>) => services?.includes(kind) ?? false
  // Without a person it starts from an empty list, so somebody new gets this one kind.
  const on = (npc?: Npc) => ({ services: toggledKind(npc?.services ?? [], kind, true) })
  // An id that belongs to nobody, the empty one included, means somebody new. Picking “Somebody
  // new” sets a real id that isn’t among the people yet, so the suggestion doesn’t come back over
  // that choice.
  const worker = useWorker({
    shop,
    table,
    trade: { name: serviceKindLabels[kind].toLowerCase(), isOn, on },
    chosenId: chosenId || (likelyWorker(shop, table, isOn)?.id ?? ''),
    choose,
  })
  // Somebody may run several workshops, each of another trade. A second inn of the same host only puzzles its guests.
  const hasOne =
    kind !== 'workshop' &&
    readServices(table.journal.services).providers.some(
      (provider) => provider.shopId === shop.id && provider.npcId === worker.npc?.id && provider.kind === kind,
    )
  // Placed after the hooks, which React needs in the same order also when the shop gets its
  // location while this is mounted.
  if (!shop.locationId) return <PlaceShopForm shop={shop} table={table} />

  return (
    <WorldActionForm
      label="Add service provider"
      edit={null}
      submitDisabled={hasOne}
      submit={async () => {
        // Has to finish first, because the provider refers to this id and somebody new has no
        // record before. If the provider is refused afterwards, the new person stays chosen, and
        // another try doesn’t bring them in twice.
        const npcId = await worker.enlist()
        // The time in base 36 keeps several workshops of one shop apart; 1000 milliseconds, for
        // instance, would end the id in `rs`.
        const providerId = `svc-${shop.id}-${kind}-${Date.now().toString(36)}`
        // The specialty stays in the state when the kind changes, so it is dropped here for
        // anything but a workshop.
        const trade = kind === 'workshop' ? specialty : undefined
        const provider = newServiceProvider({ id: providerId, kind, shop, npcId, preset, specialty: trade })
        return { kind: 'service-provider', providerId, before: null, provider }
      }}
    >
      <div className="service-fields">
        <SelectField label="Kind" options={serviceKindLabels} value={kind} onChange={setKind} />
        <WorkerFields label="Provider NPC" worker={worker} />
        {kind === 'workshop' && (
          <SelectField
            label="Workshop preset"
            options={[...workshopSpecialties, { value: '', label: 'Other (no preset offers)' }]}
            value={specialty}
            onChange={setSpecialty}
          />
        )}
        <div className="service-wide">
          <PresetPicker kind={kind} value={preset} onChange={setPreset} />
        </div>
        <p className="small hint service-wide">
          Must be present at {shop.name}, visible and not on downtime for players to order.
        </p>
        {hasOne && (
          <p className="service-wide">
            {worker.npc?.name} offers this here already. Change it under “Configure {serviceKindLabels[kind]}”.
          </p>
        )}
      </div>
    </WorldActionForm>
  )
}

/** Puts a shop at a place, and the party as well while it is nowhere; the campaign's first place is made here. */
function PlaceShopForm({ shop, table }: { shop: Shop; table: CampaignTable }) {
  const market = readMarket(table.journal.market)
  const { currentLocationId, locations } = market
  // Drawn once and kept over renders, since the town, its parent, the party’s move and the shop’s
  // have to name the same two records.
  const [regionId] = useState(randomId)
  const [townId] = useState(randomId)
  const edit = useDraft({
    form: `place-shop/${shop.id}`,
    subject: 'shop location',
    // The town starts with the place that the shop already has in writing.
    blank: () => ({ chosenId: '', town: shop.place, region: '', isPartyHere: true }),
  })
  const { chosenId, town, region, isPartyHere } = edit.draft
  const isFirst = locations.length === 0
  // The DM’s choice comes first, then where the party is, then the first place on offer. For a
  // campaign’s first place it is the town that `submit` creates.
  const locationId = isFirst ? townId : chosenId || (currentLocationId ?? locationOptions(market)[0]?.value ?? '')

  const submit = async () => {
    if (isFirst) {
      const above = { id: regionId, kind: 'region', parentId: null, name: region.trim(), description: '' } as const
      const place = { id: townId, kind: 'town', parentId: regionId, name: town.trim(), description: '' } as const
      // The region goes before the town, whose `parentId` names it, and each command is awaited
      // before the next.
      for (const after of [above, place])
        await runCommand({ kind: 'market-location', locationId: after.id, before: null, after })
    }
    // Runs after the places exist, as it may name the new town. A party that is somewhere already
    // isn’t moved, whatever the tick says.
    if (isPartyNowhere(table) && isPartyHere) await runCommand({ kind: 'party-location', before: null, locationId })
    const { image = null } = shop
    // The location before is null, since this form appears for shops without one. The image is the
    // same before and after, so placing the shop leaves it alone.
    return { kind: 'shop-location' as const, shopId: shop.id, before: { locationId: null, image }, locationId, image }
  }
  return (
    <WorldActionForm label="Put the shop there" edit={edit} submit={submit}>
      <p>Give this shop a location first; the provider works there.</p>
      <div className="service-fields">
        {isFirst ? (
          <>
            <TextField label="Town" required maxLength={160} {...edit.field('town')} />
            <TextField label="Region around it" required maxLength={160} {...edit.field('region')} />
          </>
        ) : (
          <SearchSelectField
            label="Shop location"
            value={locationId}
            options={locationOptions(market)}
            onChange={(id) => edit.change({ chosenId: id })}
          />
        )}
        {isPartyNowhere(table) && (
          <div className="service-wide">
            <CheckboxRow
              label="The party is there, too"
              hint="Players order only where their characters are, and find the shops of that place."
              {...edit.tick('isPartyHere')}
            />
          </div>
        )}
      </div>
    </WorldActionForm>
  )
}

/*
 * Edits the party's paces and forced march in a draft, and takes the prices of rations and mounts
 * from the catalog on this device. The stored settings are flattened into the draft, and submit
 * builds the nested record again, adding the prices as they stand at that moment. The hint below
 * the fields uses the same prices, so it shows what a save would store.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { capitalized } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { travelPaces } from '#model/records/party/journey.ts'
import { defaultTravelSettings, travelSettings } from '#model/records/party/travel-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'

const usual = defaultTravelSettings()
const extraHours = [1, 2, 3, 4, 5, 6, 7, 8]

/** How fast the party travels. Its food costs what the DM's catalog says. */
export function TravelSettingsForm({ table }: { table: CampaignTable }) {
  // Stays null if the campaign has no settings yet, so the action can tell that from stored ones.
  // The filled-in settings below are for the form alone.
  const before = readWorld(table.journal.world).travel ?? null
  // Supplies usable settings even when none are stored, so the fields have values from the start.
  const stored = travelSettings(before ?? undefined)
  const edit = useDraft({
    form: 'travel-settings',
    subject: 'travel settings',
    stored: {
      ...stored.paces,
      isAllowed: stored.forcedMarch.allowed,
      hours: stored.forcedMarch.maxExtraHours || 1,
    },
  })
  // What is left after the two forced march fields is saved as the paces. A further field in the
  // draft must be taken out here too, or it would end up among them.
  const { isAllowed, hours, ...paces } = edit.draft
  const catalog = useDeviceGoods()?.catalog ?? []
  // Finds a good by name, ignoring case, and keeps the stored price when the catalog isn't loaded
  // or lacks the good. A catalog price of 0 counts as a price, because ?? passes over null and
  // undefined alone.
  const priced = ({ name, unitCopper }: { name: string; unitCopper: number }) => {
    const good = catalog.find((item) => item.name.toLowerCase() === name.toLowerCase())
    return { name, unitCopper: good?.baseCopper ?? unitCopper }
  }
  const [rations, mounts] = [priced(stored.rations), priced(stored.mounts)]
  const { slow, normal, fast } = usual.paces
  return (
    <WorldActionForm
      label="Save travel settings"
      variant="secondary"
      edit={edit}
      submit={() => ({
        kind: 'travel-settings',
        before,
        after: { paces, forcedMarch: { allowed: isAllowed, maxExtraHours: isAllowed ? hours : 0 }, rations, mounts },
      })}
    >
      {travelPaces.map((pace) => (
        <NumberField
          key={pace}
          label={`${capitalized(pace)} pace (miles a day)`}
          min={1}
          max={200}
          value={paces[pace]}
          onChange={(miles) => edit.change({ [pace]: miles })}
        />
      ))}
      <CheckboxRow label="Allow forced march" {...edit.tick('isAllowed')} />
      {isAllowed && <SelectField label="Most extra hours a day" options={extraHours} {...edit.field('hours')} />}
      <p className="small hint">
        Prices are taken from your catalog when you save: {rations.name} {formatCopper(rations.unitCopper)},{' '}
        {mounts.name} {formatCopper(mounts.unitCopper)}. Defaults: {slow}/{normal}/{fast} miles a day, forced march off.
      </p>
    </WorldActionForm>
  )
}

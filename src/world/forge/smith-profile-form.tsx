/*
 * Edits the complete smith profile of a shop and saves it as one command. The fields, the material
 * and enchantment lists and the JSON part all work on the same draft. Saving reads the profile
 * back through the JSON part, checks it against the schema, settles who the smith is and only then
 * builds the command. The shop's location is merely pointed out when missing and doesn't block the
 * save here.
 */
import type { SyntheticEvent } from 'react'
import { parseOrRefuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { type SmithProfile, smithProfileSchema, smithSkills } from '#model/records/smithing/smith-profile.ts'
import { defaultSmithProfile } from '#model/rules/smithing/default-forge.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { likelyWorker, type Trade, useWorker, WorkerFields } from '../people/worker-fields.tsx'
import { EnchantmentFields } from './enchantment-fields.tsx'
import { ForgeJson, useForgeJson } from './forge-json.tsx'
import { MaterialFields } from './material-fields.tsx'
import { craftsmanshipPresets } from './presets.ts'
import { useForgeDraft } from './use-forge-draft.ts'

interface SmithProfileFormProps {
  table: CampaignTable
  shop: Shop
  /**
   * Undefined for a shop whose forge has not been set up yet.
   */
  profile: SmithProfile | undefined
}

/**
 * Goes in as the smith's id when a default profile is built and no likely worker is found for the
 * shop.
 */
const noNpc = 'choose-npc'

/**
 * Tells the shared worker fields what makes somebody a smith: how to recognise the permission and
 * which change grants it.
 */
const smithing: Trade = {
  name: 'blacksmith',
  // Compares with true because the flag may be missing, which counts as not permitted.
  isOn: ({ blacksmithServices }) => blacksmithServices === true,
  on: () => ({ blacksmithServices: true }),
}

/** A field that is folded away can't say what is wrong with it. */
function unfold({ target }: SyntheticEvent): void {
  // Invalid events don't bubble, so the wrapping div listens in the capture phase. From the field
  // concerned this climbs to the nearest details element; a field outside any fold gives null and
  // is left alone.
  const fold = target instanceof Element ? target.closest('details') : null
  if (fold) fold.open = true
}

/** How a forge works and what it takes for that. */
export function SmithProfileForm({ table, shop, profile }: SmithProfileFormProps) {
  // A new forge starts from the materials of property work, which gives both the same material
  // keys.
  const { materials } = readPropertyOperations(table.journal.propertyOperations)
  // The callback builds the default profile, with a smith chosen from those who already have the
  // permission if a likely one is found.
  const edit = useForgeDraft(shop.id, profile, () =>
    defaultSmithProfile(shop.id, likelyWorker(shop, table, smithing.isOn)?.id ?? noNpc, materials),
  )
  // Each call to change passes only the fields concerned. Picking a skill passes its preset too:
  // master sets the labor price to 3, the item value to 2 and the work time to 1, and replaces the
  // quality text, even where the DM had typed something else.
  const { draft, change } = edit
  // Shares the draft with the fields above and is also what submit reads from, so it has to be
  // created even if the DM never opens the JSON.
  const json = useForgeJson(shop.id, edit)
  // Keeps the chosen person in step with npcId in the draft. Somebody picked here may still have
  // to be enlisted, which waits until the save.
  const worker = useWorker({
    shop,
    table,
    trade: smithing,
    chosenId: draft.npcId,
    choose: (npcId) => change({ npcId }),
  })
  // Asynchronous because enlisting the smith may have to finish before the command can name them.
  const submit = async (): Promise<DeviceCommand> => {
    // Checked before anybody is enlisted, so a profile that the schema refuses ends the save with
    // no change to the people. The npcId is compared afterwards: if the JSON names another smith
    // than the draft, that id is used and enlisting is skipped.
    const written = parseOrRefuse(smithProfileSchema, json.read())
    // Who is named in JSON is one of the world's people already.
    const npcId = written.npcId === draft.npcId ? await worker.enlist() : written.npcId
    // A before of null tells that no profile existed when the form was shown. The npcId comes
    // after the spread so that the enlisted person's id wins over the written one.
    return { kind: 'smith-profile', shopId: shop.id, before: profile ?? null, profile: { ...written, npcId } }
  }
  return (
    <div onInvalidCapture={unfold}>
      <WorldActionForm label="Save blacksmith services" edit={edit} submit={submit} onDone={json.close}>
        <p className="small hint">
          These are fictional, editable defaults. Configure the base item description with any approved combat rules.
          Craftsmanship never adds hidden combat bonuses.
        </p>
        {!shop.locationId && (
          <ErrorLine>Assign this shop a physical location in Edit before enabling commissions.</ErrorLine>
        )}
        <div className="forge-fields">
          <WorkerFields label="Blacksmith NPC" worker={worker} />
          <SelectField
            label="Blacksmith skill"
            hint="Changing skill loads its editable example pricing, quality and work rate."
            options={smithSkills}
            value={draft.skill}
            onChange={(skill) => change({ skill, ...craftsmanshipPresets[skill] })}
          />
          <CheckboxRow label="Magical forge" {...edit.tick('magicalForge')} />
          <NumberField label="Labor price multiplier" {...edit.field('priceMultiplier')} max={1000} step={0.01} />
          <NumberField label="Item value multiplier" {...edit.field('valueMultiplier')} max={1000} step={0.01} />
          <NumberField
            label="Work time multiplier"
            {...edit.field('timeMultiplier')}
            min={0.01}
            max={1000}
            step={0.01}
          />
          <CoinAmountField label="Engraving price (cp)" {...edit.field('engravingCopper')} />
          <NumberField label="Engraving work days" {...edit.field('engravingDays')} max={3650} />
          <LongTextField
            label="Craftsmanship description"
            required
            rows={2}
            maxLength={1000}
            {...edit.field('quality')}
          />
        </div>
        <MaterialFields materials={draft.materials} onChange={(materials) => change({ materials })} />
        <EnchantmentFields enchantments={draft.enchantments} onChange={(enchantments) => change({ enchantments })} />
        <ForgeJson json={json} />
        <p className="small hint">
          Price = base + smith-supplied material value + multiplied labor/style/engraving fees + enchantment fee. Value
          = (base + all material value + style fees) × item value multiplier + enchantment value. Material value = unit
          value × rarity multiplier × units. Work days round up after the work time multiplier.
        </p>
      </WorldActionForm>
    </div>
  )
}

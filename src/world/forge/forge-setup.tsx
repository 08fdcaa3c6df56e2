/*
 * Gathers the DM's settings for one shop's forge: the profile form, the marking of inventory as
 * smith's material, and the removal of the forge. The last two need a stored profile and appear
 * only when there is one. Marking material has its own draft and its own command, apart from the
 * profile form. What it offers is worked out anew from the table and profile on each render, and
 * the draft holds just the choices.
 */
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { removedPurse } from '#model/records/characters/purse.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { RemoveForGood } from '../remove-for-good.tsx'
import { SmithProfileForm } from './smith-profile-form.tsx'

interface ForgeSetupProps {
  table: CampaignTable
  shop: Shop
  /**
   * Undefined as long as the shop has no forge; then only the form for setting one up is shown.
   */
  profile: SmithProfile | undefined
}

/** All that the DM decides about a forge. */
export function ForgeSetup({ table, shop, profile }: ForgeSetupProps) {
  // Removal is the same kind of command as configuring, with null as the new profile and the
  // present one as before.
  return (
    <div className="grid gap-4">
      <SmithProfileForm table={table} shop={shop} profile={profile} />
      {profile && (
        <div>
          <Disclosure summary="Identify inventory materials for contributions">
            <SmithContributionMaterials table={table} profile={profile} />
          </Disclosure>
          <Disclosure summary="Remove forge configuration">
            <p className="small mb-3">Resolve outstanding orders first. Existing order history is retained.</p>
            <RemoveForGood
              input={{ kind: 'smith-profile', shopId: shop.id, before: profile, profile: null }}
              label="Remove blacksmith configuration"
              title={`Remove the forge of ${shop.name}?`}
              also={['its designs, materials and prices']}
            />
          </Disclosure>
        </div>
      )}
    </div>
  )
}

interface SmithContributionMaterialsProps {
  table: CampaignTable
  profile: SmithProfile
}

/** The DM says which of the characters' things a smith can work with. */
function SmithContributionMaterials({ table, profile }: SmithContributionMaterialsProps) {
  // Offers only items that are free to be used: a lot in custody, reserved, pooled, tied to a
  // service or down to a quantity of 0 is left out. A chosen lot that stops meeting this is no
  // longer found below, which disables the button.
  const lots = table.holdings.filter(({ kind, service, custody, reservedFor, pool, quantity }) => {
    return kind === 'item' && !service && !custody && !reservedFor && !pool && quantity > 0
  })
  const edit = useDraft<{ lotId: string; materialKey: string; typedWeight?: number | undefined }>({
    form: 'contribution-material',
    subject: 'smith contribution material',
    // An empty typedWeight is left out on purpose: undefined means that the lot's own weight
    // applies.
    blank: () => ({ lotId: '', materialKey: '' }),
  })
  const { draft: chosen, change } = edit
  // Nothing is chosen at first: a careless press would make steel of whatever came first, for good.
  const lot = findById(lots, chosen.lotId)
  const { materials } = profile
  // Falls back to the first material when none is chosen or the chosen one has left the profile. A
  // profile without materials leaves this undefined, and nothing can be submitted.
  const material = materials.find(({ materialKey }) => materialKey === chosen.materialKey) ?? materials[0]
  // A typed weight wins, then the lot's, then 0. For a lot of 1.5 the field shows 1.5 until
  // somebody types; a typed 0 stands, since only a missing value falls through. Choosing another
  // lot clears the typed weight, so it can't be carried over to a different thing.
  const weight = chosen.typedWeight ?? lot?.weight ?? 0
  // The owner's name tells apart lots that are called the same. An owner who is gone from the
  // table gets the common wording for a removed purse.
  const ownerOf = (purseId: string) => findById(table.purses, purseId)?.name ?? removedPurse
  return (
    <WorldActionForm
      label="Identify smith contribution material"
      variant="secondary"
      edit={edit}
      submitDisabled={!lot || !material}
      submit={() => {
        // Refuses with a message if either is missing, and tells the type checker that both exist
        // for the command below.
        must(lot && material, 'Choose an existing item and material definition.')
        // Sends the weight that the field shows, even if nobody typed one.
        return { kind: 'estate-material', holdingId: lot.id, materialKey: material.materialKey, weight }
      }}
    >
      <div className="forge-fields">
        <SearchSelectField
          label="Contribution inventory lot"
          value={chosen.lotId}
          options={lots.map(({ id, name, purseId }) => ({ value: id, label: `${name} · ${ownerOf(purseId)}` }))}
          onChange={(lotId) => change({ lotId, typedWeight: undefined })}
        />
        <SelectField
          label="Contribution material identity"
          options={materials.map(({ materialKey, name, unit }) => ({
            value: materialKey,
            label: `${name} · ${unit}`,
          }))}
          value={material?.materialKey}
          onChange={(materialKey) => change({ materialKey })}
        />
        <NumberField
          label="Contribution unit weight"
          value={weight}
          max={9999}
          step={0.01}
          onChange={(typedWeight) => change({ typedWeight })}
        />
      </div>
      <p className="small hint">
        The DM confirms that each inventory unit matches the configured material unit. Identification changes no
        quantity or ownership.
      </p>
    </WorldActionForm>
  )
}

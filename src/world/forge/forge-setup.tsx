import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { RemoveForGood } from '../remove-for-good.tsx'
import { SmithContributionMaterials } from './smith-contribution-materials.tsx'
import { SmithProfileForm } from './smith-profile-form.tsx'

interface ForgeSetupProps {
  table: CampaignTable
  shop: Shop
  profile: SmithProfile | undefined
}

/** All that the DM decides about a forge. */
export function ForgeSetup({ table, shop, profile }: ForgeSetupProps) {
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

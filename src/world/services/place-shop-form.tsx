/*
 * Gives a shop its location, and makes a region and a town first when the campaign has no
 * locations yet. Whether any exist decides between typing two names and choosing from a list. On
 * submit the preparing commands run one after another, and the last one, which places the shop, is
 * returned to the form. That order is needed because the later commands refer to the place made by
 * the earlier ones.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { runCommand } from '#ledger/run.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { isPartyNowhere } from '#model/rules/party/party-groups.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'

/** Puts a shop at a place, and the party as well while it is nowhere; the campaign's first place is made here. */
export function PlaceShopForm({ shop, table }: { shop: Shop; table: CampaignTable }) {
  const market = readMarket(table.journal.market)
  const { currentLocationId, locations } = market
  // Passing randomId itself makes React call it once, for the first render. The ids then stay the
  // same while the form is mounted, so the location used for the shop and the party is the one
  // that gets created.
  const [regionId] = useState(randomId)
  const [townId] = useState(randomId)
  const edit = useDraft({
    form: `place-shop/${shop.id}`,
    subject: 'shop location',
    // An empty chosenId means that nobody has chosen yet, and the default is worked out at each
    // render instead of being fixed in the draft.
    blank: () => ({ chosenId: '', town: shop.place, region: '', isPartyHere: true }),
  })
  const { chosenId, town, region, isPartyHere } = edit.draft
  const isFirst = locations.length === 0
  // A choice comes first, then the current location, then the first option, and an empty string if
  // there is none. The empty chosenId is skipped by `||`, a null location by `??`.
  const locationId = isFirst ? townId : chosenId || (currentLocationId ?? locationOptions(market)[0]?.value ?? '')

  const submit = async () => {
    if (isFirst) {
      const above = { id: regionId, kind: 'region', parentId: null, name: region.trim(), description: '' } as const
      const place = { id: townId, kind: 'town', parentId: regionId, name: town.trim(), description: '' } as const
      // The region goes first because the town names it as its parent, and each command is awaited
      // before the next one starts.
      for (const after of [above, place])
        await runCommand({ kind: 'market-location', locationId: after.id, before: null, after })
    }
    // The party moves only if it is nowhere, which is what `before: null` says. This stands after
    // the loop because the location may have been made there.
    if (isPartyNowhere(table) && isPartyHere) await runCommand({ kind: 'party-location', before: null, locationId })
    const { image = null } = shop
    // The command carries the image along with the location, so the same image goes on both sides
    // and only the location changes. The null location before it fits a shop that has no place
    // yet.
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

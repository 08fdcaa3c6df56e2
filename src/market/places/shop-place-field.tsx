/*
 * Lets somebody tie a shop to one of the market's locations or leave it campaignwide, and warns in
 * the hint when the chosen place counts as reachable already. The market record supplies the
 * options and the party's location, while the chosen value stays with the caller.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { groupHasMapPosition } from '#model/rules/party/party-groups.ts'
import { locationChoices } from '#shell/location-options.tsx'
import { SelectField } from '#ui/controls/select.tsx'

interface ShopPlaceFieldProps {
  'aria-label'?: string
  hint?: string
  value: string | null | undefined
  onChange: (locationId: string) => void
}

/** Where players have to be to find a shop. Who prepares a town reads it if they can go there already. */
export function ShopPlaceField({ hint, ...field }: ShopPlaceFieldProps) {
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  const isOut = useLedgerValue((table) => groupHasMapPosition(table, mainGroupId))
  // Needs a chosen place and no sign of where the party is: neither a location in the market nor a
  // map position of the main group.
  const isEarly = field.value && !market?.currentLocationId && !isOut
  const early = isEarly && 'Players reach this place already, until “Party location” is set in the Market.'
  return (
    <SelectField
      label="Shop availability"
      hint={[early, hint].filter(Boolean).join(' ')}
      none="Campaignwide · available everywhere"
      options={market ? locationChoices(market) : []}
      {...field}
    />
  )
}

import { useMemo } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { aroundNames } from '#model/base/text.ts'
import { coinNames } from '#model/base/money/coins.ts'
import { formatCount } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { toldHolding, withoutAttunement } from '#model/rules/items/told-holding.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { CoinCountInput } from '#ui/money/money-input.tsx'
import { CoinDisc } from '#ui/money/coin-disc.tsx'
import { LedgerArt } from '../../ledger-art.tsx'
import { AttunementLine } from './attunement-line.tsx'
import { EditGroup } from './edit-group.tsx'
import { EquipmentRows } from './equipment-rows.tsx'

export function GearSection({ open }: { open: OpenSheet }) {
  const { sheet, purse, holdings, change, mayChange } = open
  const inCampaign = useLedgerValue((table) => table.holdings)
  const held = useMemo(
    () =>
      (holdings ?? inCampaign?.filter(({ purseId }) => purseId === purse?.id) ?? []).toSorted((a, b) =>
        compareNames(toldHolding(a).name, toldHolding(b).name),
      ),
    [holdings, inCampaign, purse?.id],
  )
  return (
    <div className="edit-columns">
      <div className="edit-groups">
        {purse && <CampaignPurse purse={purse} held={held} isOpen={!holdings} isListed={!mayChange('equipment')} />}
        {mayChange('coins') && (
          <section className="edit-group">
            <p className="small hint">
              Character currency.{purse && ' Campaign changes update Funds & inventory when saved.'}
            </p>
            <div className="edit-coins">
              {coinNames.map((coin) => (
                <FormField key={coin} label={coin.toUpperCase()}>
                  <CoinCountInput
                    className="edit-number"
                    coin={coin}
                    value={sheet.coins[coin]}
                    onChange={(count) => change({ coins: { ...sheet.coins, [coin]: count } })}
                  />
                </FormField>
              ))}
            </div>
          </section>
        )}
      </div>
      <EditGroup title="Equipment & loadout">
        {purse && (
          <p className="small hint">
            Campaign equipment is the same inventory shown in Funds & inventory. Players can equip or consume existing
            gear; adding and editing items requires the DM’s inventory permission.
          </p>
        )}
        <EquipmentRows open={open} held={held} />
      </EditGroup>
    </div>
  )
}

interface CampaignPurseProps {
  purse: Purse
  held: readonly Holding[]
  /** It belongs to the campaign that is open here. */
  isOpen: boolean
  /** Whoever may change the goods has them beside it as fields. */
  isListed: boolean
}

/** The money and goods of the campaign, as they are now. */
function CampaignPurse({ purse, held, isOpen, isListed }: CampaignPurseProps) {
  // Who is attuned is told behind each of them.
  const nameOf = useMemo(() => lotNames(held.map((lot) => withoutAttunement(toldHolding(lot)))), [held])
  return (
    <section className="edit-group edit-purse" aria-label="Campaign money and items">
      <div className="slip" data-tone="paper">
        <p className="say">
          <strong>Live campaign ledger.</strong> Use Party or Market to move money and items.
        </p>
        <ul className="coins">
          {coinNames.toReversed().map((coin) => (
            <li key={coin} className="coin">
              <CoinDisc coin={coin} /> {formatCount(purse.coins[coin])} <abbr>{coin}</abbr>
            </li>
          ))}
        </ul>
      </div>
      {isListed && (
        <LongList items={held} keyOf={(holding) => holding.id} rowHeight={40} label="Campaign items">
          {(holding) => {
            const shown = toldHolding(holding)
            return (
              <span className="edit-held">
                <LedgerArt holding={shown} size={28} /> {aroundNames(nameOf(shown))} × {shown.quantity}
                {shown.attuned && ' · Attuned'}
              </span>
            )
          }}
        </LongList>
      )}
      <AttunementLine purse={purse} holdings={held} hasLimitForm={isOpen} />
      {isOpen && (
        <AppLink href="/party?section=funds" className="link">
          Open party inventory
        </AppLink>
      )}
      <p className="small hint">
        Funds & inventory and this sheet share the same items and balances. Live changes appear automatically when no
        edits are pending.
      </p>
    </section>
  )
}

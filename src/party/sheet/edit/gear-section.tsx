/*
 * Draws the money and goods of a character: the campaign purse if there is one, the currency
 * fields and the equipment rows. The goods come with the open sheet or, failing that, from the
 * open campaign's ledger, and the same sorted list feeds both the purse and the rows. Coins and
 * equipment are edited in the sheet, while the attunement limit is sent to the ledger at once by
 * its own form. What a user sees depends on the sheet's permissions and, for the limit, on the
 * seat's role.
 */
import { useMemo, useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { aroundNames } from '#model/base/text.ts'
import { coinNames } from '#model/base/money/coins.ts'
import { formatCount } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { attunementLimitOf, defaultAttunementLimit, maxAttunementLimit } from '#model/rules/items/attunement.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { toldHolding, withoutAttunement } from '#model/rules/items/told-holding.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { CoinCountInput } from '#ui/money/money-input.tsx'
import { CoinDisc } from '#ui/money/coin-disc.tsx'
import { LedgerArt } from '../../ledger-art.tsx'
import { EditGroup } from './edit-group.tsx'
import { EquipmentRows } from './equipment-rows.tsx'

export function GearSection({ open }: { open: OpenSheet }) {
  const { sheet, purse, holdings, change, mayChange } = open
  // Needed when the sheet brings no holdings of its own; this is the whole table's list, so it is
  // narrowed to the purse below.
  const inCampaign = useLedgerValue((table) => table.holdings)
  // Holdings given with the sheet win, then those of the campaign with this purse's id, then an
  // empty list. toSorted makes a copy, so neither source is reordered. The order follows the told
  // name, the same one the list shows.
  const held = useMemo(
    () =>
      (holdings ?? inCampaign?.filter(({ purseId }) => purseId === purse?.id) ?? []).toSorted((a, b) =>
        compareNames(toldHolding(a).name, toldHolding(b).name),
      ),
    [holdings, inCampaign, purse?.id],
  )
  // A sheet that brings its own holdings is treated as not belonging to the campaign open here,
  // which takes away the party link and the limit form. Each coin field spreads the other coins
  // into its change, because change gets the whole coins object.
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
  // The goods are listed here only for someone who cannot change the equipment. The coins run in
  // the reverse of the order used by the currency fields.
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
            // Name, picture, quantity and attunement are all read from the told form, so the row
            // shows nothing of the holding beyond it.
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
      {isOpen && <TextLink href="/party?section=funds">Open party inventory</TextLink>}
      <p className="small hint">
        Funds & inventory and this sheet share the same items and balances. Live changes appear automatically when no
        edits are pending.
      </p>
    </section>
  )
}

interface AttunementLineProps {
  purse: Purse
  holdings: readonly Holding[]
  /** The DM sets the limit where the character's campaign is open. */
  hasLimitForm: boolean
}

/** What the character is attuned to, against how much it can be. */
function AttunementLine({ purse, holdings, hasLimitForm }: AttunementLineProps) {
  const { role } = useSeat()
  // Taken from the purse, so the limit is each character's own.
  const limit = attunementLimitOf(purse)
  // Counts holdings, not pieces: an attuned holding with quantity 2 is one. Going past the limit
  // is shown, not prevented: 4 against 3 reads "Attuned 4/3 (past the limit by the DM)".
  const attuned = holdings.filter((holding) => holding.attuned).map((holding) => toldHolding(holding).name)
  return (
    <>
      <p>
        <strong>
          Attuned {attuned.length}/{limit}
        </strong>
        {attuned.length > limit && ' (past the limit by the DM)'}
        {attuned.length > 0 && `: ${attuned.join(', ')}`}
      </p>
      {hasLimitForm && role === 'dm' && <LimitForm purse={purse} limit={limit} />}
    </>
  )
}

/**
 * Runs from 0 up to and including the maximum, hence the + 1: a maximum of 3 would give 0, 1, 2,
 * 3.
 */
const limits = Array.from({ length: maxAttunementLimit + 1 }, (_, limit) => limit)

function LimitForm({ purse, limit }: { purse: Purse; limit: number }) {
  const { setAttunementLimit } = useLedgerActions()
  // Undefined until the user picks something. Until then the field shows the purse's limit and
  // follows it if it changes elsewhere.
  const [chosen, setChosen] = useState<number>()
  const { isBusy: isSaving, whileBusy } = useAction()
  // The key joins purse and choice, so picking another limit gives another key.
  const { commandId, renew } = useCommandId(`${purse.id}|${chosen}`)
  const save = async () => {
    // The submit button is disabled in this case too; the check also narrows the type for the
    // lines below.
    if (chosen === undefined) return
    // The default is sent as null, not as its number, so the ledger can tell "no limit of its own"
    // from a chosen one.
    const wanted = chosen === defaultAttunementLimit ? null : chosen
    // The choice is dropped only on success, and the field then shows the purse's limit again.
    // After a failure it stays, ready to be sent once more.
    if (await whileBusy(() => setAttunementLimit(purse, wanted, { commandId }))) setChosen(undefined)
    renew()
  }
  // Sending needs a choice that differs from the limit in force, so picking the present limit
  // again leaves the button disabled.
  return (
    <Form className="flex items-end gap-2" onSend={save}>
      <SelectField
        label="Attunement limit"
        aria-label={`Attunement limit for ${purse.name}`}
        options={limits.map((choice) => ({
          value: choice,
          label: `${choice}${choice === defaultAttunementLimit ? ' (default)' : ''}`,
        }))}
        value={chosen ?? limit}
        onChange={setChosen}
      />
      <Button type="submit" variant="secondary" disabled={isSaving || chosen === undefined || chosen === limit}>
        {isSaving ? 'Saving…' : 'Set limit'}
      </Button>
    </Form>
  )
}

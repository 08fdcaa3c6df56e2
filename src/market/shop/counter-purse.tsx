/*
 * Shows who pays at a shop's counter, how many coins they have and what their Charisma does to the
 * prices. The choice of payer and the DM's switch for selling to a character are both held by the
 * caller: this code only shows them and reports changes through onPayer and onForCharacter. The
 * Charisma score is read from the ledger's sheets, apart from the purse itself.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { charismaDiscountPercent } from '#model/base/money/charisma-price.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { charismaScore } from '#model/rules/prices/negotiator.ts'
import { purseAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'

interface CounterPurseProps {
  accounts: readonly Purse[]
  /**
   * May be undefined; the coins, the Charisma line and the hint about an empty purse are then left
   * out.
   */
  payer: Purse | undefined
  isDm: boolean
  /**
   * Changes the wording only: which accounts can be chosen is up to the caller.
   */
  isForCharacter: boolean
  onForCharacter: (isForCharacter: boolean) => void
  onPayer: (purseId: string) => void
}

/** Who pays at the counter, and what there is to pay with. */
export function CounterPurse(props: CounterPurseProps) {
  const { accounts, payer, isDm, isForCharacter, onForCharacter, onPayer } = props
  // With a single account the select is disabled and its option leaves out the coins, so the label
  // must read them aloud. With several, each option tells its own and the label's copy is hidden
  // from screen readers.
  const isOnly = accounts.length === 1
  return (
    <div role="group" aria-label="Counter purse" className="counter-purse">
      <div className="payer-line">
        <AccountPicture account={payer} />
        <SelectField
          label={
            <span className="payer-label">
              {isForCharacter ? 'Sell to' : 'Paying from'}
              {/* A phone cuts the choice off before its end, and a single account doesn't tell it again. */}
              <span className="payer-coins" aria-hidden={!isOnly}>
                {payer && formatCopper(coinsToCopper(payer.coins))}
              </span>
            </span>
          }
          required
          options={accounts.map(({ id, kind, name, coins }) => ({
            value: id,
            label: [kind === 'party' && 'Party', name, !isOnly && formatCopper(coinsToCopper(coins))]
              .filter(Boolean)
              .join(' · '),
          }))}
          value={payer?.id}
          onChange={onPayer}
          disabled={isOnly}
        />
      </div>
      {isDm && <CheckboxRow label="Sell to a character" checked={isForCharacter} onChange={onForCharacter} />}
      {payer && (
        <p className="say hint">
          <CharismaLine payer={payer} dm={isDm} />
          {isForCharacter && ` Each Sell button charges ${payer.name} for one item through the usual purchase.`}
        </p>
      )}
      {payer && coinsToCopper(payer.coins) === 0 && (
        <p className="say">
          {payer.name} has no coins yet.{' '}
          {isDm && <TextLink href={`/party?section=funds#${purseAnchorId(payer.id)}`}>Add coins</TextLink>}
        </p>
      )}
    </div>
  )
}

/** What the payer's Charisma does to the prices. */
function CharismaLine({ payer, dm }: { payer: Purse; dm: boolean }) {
  // Stands before the early returns because hooks must run in the same order at each render.
  // Undefined becomes null, so one check below covers both.
  const charisma = useLedgerValue(({ sheets }) => charismaScore(payer, sheets)) ?? null
  if (payer.kind !== 'character') return 'The party fund pays the listed price.'
  // Compares with null, so that a score of 0 would still count as a score. Only the DM is told how
  // to supply a missing one.
  if (charisma === null) return dm ? "Import this character's 2014 sheet to take the Charisma discount." : null
  const percent = charismaDiscountPercent(charisma)
  return percent > 0
    ? `Charisma ${charisma} takes up to ${percent}% off every purchase.`
    : `Charisma ${charisma} pays the listed price.`
}

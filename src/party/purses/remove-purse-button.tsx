import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { returnableSummary } from '#model/rules/treasure/loot-return.ts'
import { RemoveButton } from '#ui/controls/remove-button.tsx'

interface RemovePurseButtonProps {
  purse: Purse
  label: string
  /** Told before the purse goes, and again when it stays after all. */
  onRemoving?: (isRemoving: boolean) => void
}

/** Takes somebody, or a fund, out of the campaign with all that they hold. */
export function RemovePurseButton({ purse, label, onRemoving }: RemovePurseButtonProps) {
  const { deletePurse } = useLedgerActions()
  const table = useLedgerValue((campaign) => campaign)
  // A new character begins with an empty sheet.
  const hasWrittenSheet =
    (purse.sheet && purse.sheetRevision !== 0) || table?.sheets.some(({ purseId }) => purseId === purse.id)
  const isEmpty = coinsToCopper(purse.coins) === 0 && !table?.holdings.some(({ purseId }) => purseId === purse.id)
  const remove = async () => {
    onRemoving?.(true)
    if (!(await deletePurse(purse.id))) onRemoving?.(false)
  }
  return (
    <RemoveButton
      label={label}
      title={`Remove ${purse.name}?`}
      body={table ? removalText(table, purse) : ''}
      alwaysAsks={!isEmpty || hasWrittenSheet}
      onRemove={() => void remove()}
    />
  )
}

/** What goes with a purse. The last chance to keep a character's belongings is before it is removed. */
function removalText(table: CampaignTable, purse: Purse): string {
  const items = table.holdings.filter((holding) => holding.purseId === purse.id).length
  const copper = coinsToCopper(purse.coins)
  const belongings = [items > 0 && countOf(items, 'item'), copper > 0 && formatCopper(copper)]
  const summary = belongings.filter(Boolean).join(' and ')
  if (purse.kind !== 'character' || !summary)
    return 'This account and its holdings are deleted. Transaction history is retained.'
  const way =
    returnableSummary(table, purse) === null
      ? 'give them to another account first'
      : `use Return to party in Party → Characters (take ${purse.name} out of the party first)`
  return `${purse.name} has ${summary}. Removing deletes this account and its holdings; transaction history is retained. To keep them for the party, cancel and ${way}.`
}

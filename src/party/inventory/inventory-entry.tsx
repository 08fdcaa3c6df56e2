import { memo } from 'react'
import { useLedgerActions } from '#ledger/use-ledger.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { usesLabel } from '#model/rules/items/item-details.ts'
import { unidentifiedBadge } from '#model/rules/items/shown-holding.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { ActionMenu, MenuItem } from '#ui/menus/action-menu.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { LedgerArt } from '../ledger-art.tsx'
import { holdingCategory } from './inventory-groups.ts'

interface InventoryEntryProps {
  holding: Holding
  purses: readonly Purse[]
  readOnly: boolean
  onGive: (holding: Holding) => void
}

/** One line of the inventory. It is drawn again only when its own holding changed. */
export const InventoryEntry = memo(function InventoryEntry(props: InventoryEntryProps) {
  const { holding, purses, readOnly, onGive } = props
  const { name, quantity, unitCopper, notes, equipped, attuned, uses, pool, custody, reservedFor } = holding
  const holder = purses.find((purse) => purse.id === holding.purseId)
  const actions = useLedgerActions()
  const cover = unidentifiedBadge(holding, !readOnly)
  const isAway = custody !== undefined || reservedFor !== undefined
  const remove = async () => {
    const body = `${quantity} × ${name} leaves the campaign. Its history stays in the ledger.`
    if (await askConfirm({ title: `Remove ${name}?`, body, tone: 'danger', confirmLabel: 'Remove' }))
      await actions.deleteHolding(holding.id)
  }
  return (
    <div className="row">
      <LedgerArt holding={holding} />
      <div className="min-w-0">
        <p className="name">
          {name}
          {equipped && <Badge tone="strong">Equipped</Badge>}
          {attuned && <Badge tone="strong">Attuned</Badge>}
          {uses && <Badge>{usesLabel(uses)}</Badge>}
          {cover && <Badge>{cover}</Badge>}
          {pool && <Badge>In the pool</Badge>}
          {custody && <Badge>{custody.kind === 'transit' ? 'Delivery in transit' : 'Stored at property'}</Badge>}
          {reservedFor && <Badge>Reserved for approved property work</Badge>}
        </p>
        <p className="meta">{[holder?.name, holdingCategory(holding), notes].filter(Boolean).join(' · ')}</p>
      </div>
      <span className="times">×{quantity}</span>
      <Worth copper={quantity * unitCopper} ruled />
      <ActionMenu label={`Actions for ${name}`}>
        <MenuItem
          label="Give"
          onSelect={() => onGive(holding)}
          disabledReason={pool || isAway ? 'It isn’t at hand now.' : undefined}
        />
        {uses && !isAway && (
          <MenuItem
            label="Use once"
            onSelect={() => void actions.spendItemUse(holding)}
            disabledReason={uses.current === 0 ? 'No uses left.' : undefined}
          />
        )}
        {!readOnly && <MenuItem label="Remove" tone="danger" onSelect={() => void remove()} />}
      </ActionMenu>
    </div>
  )
})

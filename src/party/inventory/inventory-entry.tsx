/*
 * Draws one holding as a row with its badges, worth and menu. It keeps no state: what is chosen in
 * the menu goes up through `onGive` and `onForm`. `memo` compares props by identity, so the parent
 * must pass the same `purses` and callbacks each time, or every row is drawn again.
 */
import { memo } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { usesLabel } from '#model/rules/items/item-details.ts'
import { unidentifiedBadge } from '#model/rules/items/shown-holding.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { ActionMenu } from '#ui/menus/action-menu.tsx'
import { Worth } from '#ui/money/worth.tsx'
import type { ItemFormId } from '../items/item-dialog.tsx'
import { ItemMenu } from '../items/item-menu.tsx'
import { LedgerArt } from '../ledger-art.tsx'
import { holdingCategory } from './inventory-groups.ts'

interface InventoryEntryProps {
  holding: Holding
  purses: readonly Purse[]
  /**
   * Its opposite also goes to `unidentifiedBadge`, so it affects the badge as well as the menu.
   */
  readOnly: boolean
  onGive: (holding: Holding) => void
  onForm: (form: ItemFormId, holding: Holding) => void
}

/** One line of the inventory. It is drawn again only when its own holding changed. */
export const InventoryEntry = memo(function InventoryEntry(props: InventoryEntryProps) {
  const { holding, purses, readOnly, onGive, onForm } = props
  // The worth is that of the whole entry: a `quantity` of 4 at a `unitCopper` of 25 gives 100.
  const { name, quantity, unitCopper, notes, equipped, attuned, uses, pool, custody, reservedFor } = holding
  // Undefined if no purse matches; the meta line then drops the name along with its separator, as
  // it does for empty notes.
  const holder = purses.find((purse) => purse.id === holding.purseId)
  const cover = unidentifiedBadge(holding, !readOnly)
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
        <ItemMenu holding={holding} readOnly={readOnly} onGive={onGive} onForm={onForm} />
      </ActionMenu>
    </div>
  )
})

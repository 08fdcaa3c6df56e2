/*
 * Builds the menu entries for one item from the item itself, its purse and the viewer's seat. Give
 * is listed for everybody, use and attunement for those who may act, and the direct changes only
 * where `readOnly` is false. Entries either run an action at once or hand the item back through
 * `onGive` and `onForm`, whose owner shows what comes next. What can't be done now is mostly
 * listed with a reason instead of left out.
 */
import { useRouter } from '@tanstack/react-router'
import { useLedgerActions, useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { MenuItem } from '#ui/menus/action-menu.tsx'
import { attunementChoice, changeAttunement, moveToPool, poolSkipReason, spendOneUse } from './item-actions.ts'
import type { ItemFormId } from './item-dialog.tsx'

interface ItemMenuProps {
  holding: Holding
  /** Only looked at: direct changes are the DM's. */
  readOnly: boolean
  onGive: (holding: Holding) => void
  onForm: (form: ItemFormId, holding: Holding) => void
}

/** What can be done with an item. It is worked out when the menu opens, not for every row of a long list. */
export function ItemMenu({ holding, readOnly, onGive, onForm }: ItemMenuProps) {
  const { id, name, quantity, kind, uses, unidentified, service } = holding
  // Undefined where no purse has the item's `purseId`; attuning is then offered with the reason
  // that a character must have it first.
  const purse = useLedgerValue((table) => table.purses.find((candidate) => candidate.id === holding.purseId))
  const holdings = useLedgerValue((table) => table.holdings) ?? []
  const isDm = useSeat().role === 'dm'
  const { joined } = useRoomLink()
  const { deleteHolding } = useLedgerActions()
  const router = useRouter()
  // The DM can act at any time, anybody else only once joined. This decides whether Use and the
  // attunement entry appear.
  const isActing = isDm || joined
  // The same holder decides the attunement entry and carries it out, so both count against the
  // same purse and holdings.
  const holder = { purse, holdings, isDm }
  const attunement = isActing ? attunementChoice(holding, holder) : undefined
  // Either mark is enough. Give stays listed with a reason, while Use disappears; attuning states
  // its own reason through `attunementChoice`.
  const isAway = holding.custody !== undefined || holding.reservedFor !== undefined
  // Nothing is deleted until the question is confirmed. It names the whole quantity, because the
  // entry removes the full stack and not one of it.
  const remove = async () => {
    const body = `${quantity} × ${name} leaves the campaign. Its history stays in the ledger.`
    if (await askConfirm({ title: `Remove ${name}?`, body, tone: 'danger', confirmLabel: 'Remove' }))
      await deleteHolding(id)
  }
  return (
    <>
      <MenuItem
        label="Give"
        onSelect={() => onGive(holding)}
        disabledReason={holding.pool || isAway ? 'It isn’t at hand now.' : undefined}
      />
      {uses && !isAway && isActing && (
        <MenuItem
          label="Use"
          onSelect={() => void spendOneUse(holding)}
          disabledReason={uses.current === 0 ? 'No uses left' : undefined}
        />
      )}
      {attunement && (
        <MenuItem
          label={attunement.label}
          disabledReason={attunement.disabledReason}
          onSelect={() => void changeAttunement(holding, attunement.attuned, holder)}
        />
      )}
      {!readOnly && (
        <>
          {uses && <MenuItem label="Recharge" onSelect={() => onForm('recharge', holding)} />}
          <MenuItem label="Edit" onSelect={() => onForm('edit', holding)} />
          {kind === 'item' && !service && (
            <MenuItem
              label={unidentified ? 'What players see' : 'Mark unidentified'}
              onSelect={() => onForm('cover', holding)}
            />
          )}
          {holding.pool ? (
            <MenuItem label="Open treasure pool" onSelect={() => navigateTo(router, '/party?section=pool')} />
          ) : (
            <MenuItem
              label="Move to pool"
              disabledReason={poolSkipReason(holding, purse)}
              onSelect={() => void moveToPool(holding)}
            />
          )}
          <MenuItem label="Remove" tone="danger" onSelect={() => void remove()} />
        </>
      )}
    </>
  )
}

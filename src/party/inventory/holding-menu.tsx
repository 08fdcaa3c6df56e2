/*
 * Offers the actions for one holding, chosen by its kind, its whereabouts, the seat and
 * `readOnly`. What does not apply is left out, while some blocked actions stay visible with a
 * reason. Attunement, a single use, pooling and removing start from here; the rest is handed to
 * the caller or leads to the pool's page. Pooling and removing use the bulk functions with a list
 * of one, so they go the same way as a selection.
 */
import { useRouter } from '@tanstack/react-router'
import { useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { capitalized } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { usesOf } from '#model/records/items/item-uses.ts'
import { holdingAnchorId } from '#shell/links/anchors.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { MenuItem } from '#ui/menus/action-menu.tsx'
import { stayInList } from '#ui/stay-in-list.ts'
import { attunementChoice, changeAttunement, spendOneUse } from '../items/item-actions.ts'
import type { ItemFormId } from '../items/item-dialog.tsx'
import { bulkSkipReason, notInFund, partyFundIds } from './bulk/bulk-run.ts'
import { confirmBulkPool, confirmBulkRemove } from './bulk/confirm-bulk.ts'

export interface HoldingMenuTools {
  /** Only looked at: direct changes are the DM's, on their turn. */
  readOnly: boolean
  onGive: (holding: Holding) => void
  /**
   * The menu keeps no dialog state: it names the dialog and the holding, and the caller does the
   * rest.
   */
  onOpen: (dialog: ItemFormId | 'sell', holding: Holding) => void
}

/** What can be done with something. It is worked out when the menu opens, not for every row of a long list. */
export function HoldingMenu({ holding, readOnly, onGive, onOpen }: HoldingMenuTools & { holding: Holding }) {
  // `uses` decides the wording further down: with a count the entry reads "Use" and is blocked at
  // 0, without one it reads "Use up".
  const { kind, uses, unidentified, service, pool } = holding
  const table = useTable()
  const isDm = useSeat().role === 'dm'
  const { joined } = useRoomLink()
  const router = useRouter()
  // Stands below the hooks, because React needs the same ones called on every render.
  if (!table) return null
  // A player can attune or use things only while joined to a room; the DM can do so without one.
  const isActing = isDm || joined
  // Custody and a reservation count alike: either one disables Give, Use and Remove, and hides
  // "Use up several".
  const isStored = holding.custody !== undefined || holding.reservedFor !== undefined
  // The pool goes first: something both pooled and reserved says "In the treasure pool". Undefined
  // leaves Give enabled.
  const whereabouts = pool ? 'In the treasure pool' : isStored ? 'Stored at a property' : undefined
  // The same object serves to judge the attunement and to change it, so both go by the same table.
  const holder = { purse: findById(table.purses, holding.purseId), holdings: table.holdings, isDm }
  const attunement = isActing ? attunementChoice(holding, holder) : undefined
  return (
    <>
      {!readOnly && <MenuItem label="Edit" onSelect={() => onOpen('edit', holding)} />}
      {!readOnly && kind === 'item' && !service && (
        <MenuItem
          label={unidentified ? 'What players see / Identify' : 'Mark unidentified'}
          onSelect={() => onOpen('cover', holding)}
        />
      )}
      {attunement && (
        <MenuItem
          label={attunement.label}
          disabledReason={attunement.disabledReason}
          onSelect={() => void changeAttunement(holding, attunement.attuned, holder)}
        />
      )}
      {usesOf(holding) && isActing && (isDm || !pool) && (
        <MenuItem
          label={uses ? 'Use' : 'Use up'}
          disabledReason={isStored ? 'Stored at a property' : uses?.current === 0 ? 'No uses left' : undefined}
          onSelect={() => void spendOneUse(holding)}
        />
      )}
      {kind === 'item' && !service && !uses && holding.quantity > 1 && isActing && (isDm || !pool) && !isStored && (
        <MenuItem label="Use up several" onSelect={() => onOpen('use-up', holding)} />
      )}
      {uses && isDm && <MenuItem label="Recharge" onSelect={() => onOpen('recharge', holding)} />}
      <MenuItem label="Give" disabledReason={whereabouts} onSelect={() => onGive(holding)} />
      {!readOnly && pool && (
        <MenuItem label="Open treasure pool" onSelect={() => navigateTo(router, '/party?section=pool')} />
      )}
      {!readOnly && !pool && (
        <MenuItem
          label="Move to pool"
          disabledReason={whyNotPooled(table, holding)}
          onSelect={() => void confirmBulkPool([holding])}
        />
      )}
      <MenuItem label="Sell to shop" onSelect={() => onOpen('sell', holding)} />
      {!readOnly && (
        <MenuItem
          label="Remove"
          tone="danger"
          disabledReason={isStored ? 'Withdraw it from its property first' : undefined}
          onSelect={() => void remove(holding)}
        />
      )}
    </>
  )
}

async function remove(holding: Holding): Promise<void> {
  // Looked up before the removal, while the row is still in the document. It may be missing, and
  // the removal is handed on all the same.
  const row = document.getElementById(holdingAnchorId(holding.id))?.closest('li')
  await stayInList(row, '.btn', () => confirmBulkRemove([holding]))
}

/**
 * Undefined means that nothing stands against the move, and the entry is enabled.
 */
function whyNotPooled(table: CampaignTable, holding: Holding): string | undefined {
  const reason = bulkSkipReason('pool', holding, { partyFundIds: partyFundIds(table) })
  // Compared with the shared constant, not with a copy of its text, so rewording it there does not
  // break this case.
  if (reason === notInFund) return 'Give it to a party fund first'
  return reason && capitalized(reason)
}

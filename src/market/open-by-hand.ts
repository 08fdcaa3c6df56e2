import { ledgerActions } from '#ledger/ledger-actions.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { askConfirm } from '#platform/dialogs.ts'

/** Opens or closes a shop by hand. One with a schedule loses it, so that is asked first. */
export async function openByHand(shop: Shop): Promise<void> {
  const verb = shop.closed ? 'Open' : 'Close'
  const question = {
    title: `${verb} this shop by hand?`,
    body: 'Manually changing availability disables this shop’s schedule.',
    confirmLabel: `${verb} shop`,
    tone: 'default',
  } as const
  if (shop.schedule && !(await askConfirm(question))) return
  await ledgerActions.updateShop({ ...shop, closed: !shop.closed }, shop)
}

/*
 * Narrows the campaign's ledger to the lines whose purse the viewer owns or may count, and passes
 * each through a redaction that can take a shop's name out of the summary.
 */
import { unfrozen } from '../../base/frozen.ts'
import { shownShopIds } from '../goods/shops.ts'
import { companions } from '../people/purses.ts'
import { ownPurses } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { hiddenShopRedaction, type ShopDirectory } from './hidden-shops.ts'

/**
 * Names and ids are copied out, so the other fields of shops and stock don't travel along.
 */
export const shopDirectory = viewPart(
  ({ table }) => [table.shops, table.stock],
  (shops, stock): ShopDirectory => ({
    shops: shops.map(({ id, name }) => ({ id, name })),
    stock: stock.map(({ id, name, shopId }) => ({ id, name, shopId })),
  }),
)

/**
 * The order matters: directory first, then shown shop ids.
 */
export const shownLine = viewPart((viewing) => [shopDirectory(viewing), shownShopIds(viewing)], hiddenShopRedaction)

/** What the viewer's purses, and the companions whose money they may count, received and paid. */
export const shownLedger = viewPart(
  (viewing) => [viewing.table.ledger, ownPurses(viewing), companions(viewing), shownLine(viewing)],
  (ledger, own, known, shown) =>
    unfrozen(ledger)
      .filter(({ purseId }) => own.has(purseId) || known.has(purseId))
      .map((line) => shown(line)),
)

/*
 * Builds the blacksmith's state for one viewer from two separate choices: forges by the shops that
 * the viewer is shown, and orders by whose they are.
 */
import { type BlacksmithState, readBlacksmith } from '../records/smithing/blacksmith-state.ts'
import { shownShopIds } from './goods/shops.ts'
import { metForges } from './goods/workplaces.ts'
import { isOwnOrder } from './own-orders.ts'
import { viewPart, type Viewing } from './viewing.ts'

const blacksmith = ({ table }: Viewing) => readBlacksmith(table.journal.blacksmith)

/** The forges within reach, with the enchantments that the DM approved. */
export const shownForges = viewPart(
  (viewing) => [metForges(viewing), shownShopIds(viewing)],
  (profiles, shopIds) =>
    profiles
      .filter(({ shopId }) => shopIds.has(shopId))
      .map((profile) => ({ ...profile, enchantments: profile.enchantments.filter(({ approved }) => approved) })),
)

/**
 * Orders are chosen by ownership alone, so one stays in the list even when the shop of its forge
 * isn't shown.
 */
export const ownCommissions = viewPart(
  (viewing) => [blacksmith(viewing).orders, isOwnOrder(viewing)],
  (orders, isOwn) => orders.filter(isOwn),
)

export const shownBlacksmith = viewPart(
  (viewing) => [shownForges(viewing), ownCommissions(viewing)],
  (profiles, orders): BlacksmithState => ({ profiles, orders }),
)

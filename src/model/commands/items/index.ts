import { attunementLimit, itemAttune } from './attunement.ts'
import { itemIdentify, itemUnidentify } from './identity.ts'
import { itemRecharge, itemUse } from './item-uses.ts'

/** Everything that is done with an item that somebody carries. */
export const itemCommands = [itemAttune, attunementLimit, itemUse, itemRecharge, itemUnidentify, itemIdentify] as const

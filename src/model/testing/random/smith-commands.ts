/*
 * Builds random smith commands for tests: setting up a forge, ordering from it, claiming or
 * controlling an order, and marking a holding as estate material. The makers written here read the
 * table as it stands, take their choices from `chance`, and return a plain command without
 * changing the table. Later steps feed on earlier ones, since an order needs a stored profile and
 * a claim needs a ready order.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import type { SmithProfile } from '../../records/smithing/smith-profile.ts'
import { defaultSmithProfile } from '../../rules/smithing/default-forge.ts'
import { quoteSmithCommission } from '../../rules/smithing/quote-commission.ts'
import type { Chance } from './chance.ts'
import type { CommandMaker } from './command-maker.ts'
import { openForBusiness, someBusiness } from './open-for-business.ts'

const blacksmith = ({ journal }: CampaignTable) => readBlacksmith(journal.blacksmith)

/** A design of somebody who takes what comes, and brings own material now and then. */
function someDesign({ holdings }: CampaignTable, { items, materials }: SmithProfile, purseId: string, chance: Chance) {
  // With no item to pick, the key becomes an empty string and the parts an empty list, so the
  // design keeps its full shape.
  const item = chance.pick(items)
  return {
    itemKey: item?.key ?? '',
    name: `Masterpiece ${chance.below(99)}`,
    engraving: chance.below(3) ? '' : 'For Ana',
    enchantmentKey: null,
    parts: (item?.parts ?? []).map(({ key, options, materialKeys }) => {
      const material = materials.find(({ materialKey }) => materialKey === chance.pick(materialKeys))
      // Only a stack of the same purse with something left in it qualifies. Even then a draw of 0
      // leaves `holdingId` null, so the forge's material is used at times although the buyer has
      // some.
      const own = holdings.find(
        (holding) =>
          holding.purseId === purseId && holding.materialKey === material?.materialKey && holding.quantity > 0,
      )
      return {
        partKey: key,
        optionKey: chance.pick(options)?.key ?? '',
        materialKey: material?.materialKey ?? '',
        holdingId: own && chance.below(2) ? own.id : null,
      }
    }),
  }
}

/** Forges, and what people have made there. */
export const randomSmithCommands = [
  openForBusiness,
  openForBusiness,
  (table, chance) => {
    const { shopId, npcId } = someBusiness(table)
    const before = blacksmith(table).profiles.find((profile) => profile.shopId === shopId) ?? null
    const usual = defaultSmithProfile(shopId, npcId)
    // A draw of 0 gives null instead of a profile. Otherwise the multiplier lies between 0 and 2.9
    // in tenths, so a draw of 17 gives 1.7.
    const profile = chance.below(5) ? { ...usual, priceMultiplier: chance.below(30) / 10 } : null
    return { kind: 'smith-profile', shopId, before, profile }
  },
  (table, chance) => {
    const forge = chance.pick(blacksmith(table).profiles)
    const purseId = chance.pick(table.purses)?.id ?? ''
    if (!forge) return { kind: 'smith-order' }
    const design = someDesign(table, forge, purseId, chance)
    // The quote must be made from the very design, shop and purse that go into the command,
    // because its `before` describes exactly that combination.
    const { before } = quoteSmithCommission(table, forge.shopId, purseId, design)
    return { kind: 'smith-order', shopId: forge.shopId, purseId, design, before }
  },
  (table, chance) => {
    const order = chance.pick(blacksmith(table).orders.filter(({ status }) => status === 'ready'))
    return { kind: 'smith-claim', orderId: order?.id, before: order }
  },
  (table, chance) => {
    const order = chance.pick(blacksmith(table).orders)
    // Orders of every status are eligible here, so the action need not fit the order. "resume"
    // stands twice and comes up twice as often as either other action.
    const action = chance.pick(['pause', 'resume', 'resume', 'cancel'] as const)
    return { kind: 'smith-control', orderId: order?.id, before: order, action, reason: 'As it goes' }
  },
  (table, chance) => {
    const material = chance.pick(readPropertyOperations(table.journal.propertyOperations).materials)
    const holdingId = chance.pick(table.holdings)?.id
    return { kind: 'estate-material', holdingId, materialKey: material?.key, weight: chance.below(9) }
  },
] as const satisfies readonly CommandMaker[]

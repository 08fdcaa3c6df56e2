/*
 * Three commands let the DM steer the black market: two set campaign-wide choices in the journal,
 * the third sets the rules on a single shop. Each run changes the draft and leaves one event
 * through `tell`; the first two also return the value that held before. For the shop, `terms` sets
 * its present rules against those the DM saw.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { markupModeSchema } from '../../records/shops/markup-mode.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { blackMarketMarkupMode, shopBlackMarketPremium } from '../../rules/prices/black-market.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'

/** The DM shows the black market to the players, or hides it with all its vendors. */
export const blackMarket = defineCommand({
  kind: 'black-market',
  schema: z.object({ before: z.boolean(), active: z.boolean() }),
  describe: () => 'Show or hide the black market',
  terms: 'Black-market availability changed. Refresh before toggling.',
  run(context, { active }) {
    // A campaign may have no world record yet, so an empty one is made to carry the flag.
    context.draft.journal.world ??= emptyWorld()
    context.draft.journal.world.blackMarketActive = active
    tell(context, `Black market ${active ? 'available' : 'hidden'}`, { forParty: true })
    // Read from `before`, since the draft already holds the new flag.
    return readWorld(context.before.journal.world).blackMarketActive
  },
})

/** The DM decides whether players read a vendor's markup in words or as a percentage. */
export const blackMarketMarkup = defineCommand({
  kind: 'black-market-markup',
  schema: z.object({ before: markupModeSchema, display: markupModeSchema }),
  describe: () => 'Change how players see black-market prices',
  terms: 'Black-market markup display changed. Refresh before changing it.',
  run(context, { display }) {
    // Only `percentages` is stored. For any other mode the key is removed, so its absence stands
    // for that choice.
    if (display === 'percentages') context.draft.journal.blackMarketMarkup = display
    else delete context.draft.journal.blackMarketMarkup
    tell(context, `Players see black-market markup as ${display}`)
    return blackMarketMarkupMode(context.before.journal)
  },
})

/** The DM makes a shop a black-market vendor, or an ordinary shop again. */
export const shopBlackMarket = defineCommand({
  kind: 'shop-black-market',
  schema: z.object({
    shopId: id,
    before: z.object({ hidden: z.boolean(), premium: z.number() }),
    hidden: z.boolean(),
    premium: z.number().min(1.01).max(100),
  }),
  describe: () => 'Change a shop’s black-market rules',
  saves: true,
  terms({ shops }, { shopId, before }) {
    const shop = findById(shops, shopId)
    // A shop without `blackMarket` counts as not hidden, so it matches a `before` of `hidden:
    // false`.
    const now = shop && { hidden: shop.blackMarket ?? false, premium: shopBlackMarketPremium(shop) }
    return { 'Vendor configuration changed. Reload before saving.': [now, before] }
  },
  run(context, { shopId, hidden, premium }) {
    const shop = context.find('shops', shopId) ?? refuse('Shop no longer exists.')
    shop.blackMarket = hidden
    // The premium is stored even where `hidden` is false, so an ordinary shop keeps its figure.
    shop.blackMarketPremium = premium
    tell(context, 'Vendor availability rules updated.')
  },
})

/**
 * The event id is built from the command's id alone, so a run can call this only once without
 * giving two events the same id.
 */
function tell(context: CommandContext, summary: string, audience: { forParty?: true } = {}): void {
  context.writeEvent({ id: derivedId(context.run.command.id, '-event'), summary, ...audience })
}

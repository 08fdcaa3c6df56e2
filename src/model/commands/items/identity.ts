import { sameCanonical } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { piecesText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import { type UnidentifiedCover, unidentifiedCoverSchema } from '../../records/items/unidentified-cover.ts'
import { identifyHolding } from '../../rules/items/identify-holding.ts'
import { isServiceHolding } from '../../rules/market/merchant-buys.ts'
import { poolClaimants } from '../../rules/treasure/pool-lots.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import type { Terms } from '../terms.ts'
import { writeNews } from '../write-news.ts'

const coverTerms = (
  { holdings }: CampaignTable,
  { holdingId, before }: { holdingId: string; before: UnidentifiedCover | null },
): Terms => ({
  'What players are told about this item changed. Review it again.': [
    findById(holdings, holdingId)?.unidentified,
    before,
  ],
})

/** The DM gives an item a cover: from now on that is all that players know of it. */
export const itemUnidentify = defineCommand({
  kind: 'item-unidentify',
  schema: z.strictObject({
    holdingId: id,
    before: unidentifiedCoverSchema.nullable(),
    unidentified: unidentifiedCoverSchema,
  }),
  describe: () => 'Change what players see of an item',
  terms: coverTerms,
  run(context, { holdingId, before, unidentified: cover }) {
    const holding = context.find('holdings', holdingId) ?? refuse('This item no longer exists.')
    must(
      holding.kind === 'item' && !holding.deed && !holding.property && !isServiceHolding(holding),
      'Only an item can be unidentified.',
    )
    // Records about items that merged into this one stay covered by their old ids.
    const updated = { ...cover, ...(before?.ids && { ids: before.ids }) }
    if (sameCanonical(updated, before)) return nothingChanged
    holding.unidentified = updated
    if (!before) coverNews(context, holding, cover.name)
    context.writeEvent({
      summary: `${before ? 'Unidentified item updated' : 'Marked unidentified'}: ${holding.name} (players see ${cover.name})`,
      purseId: holding.purseId,
      dmOnly: true,
    })
  },
})

/**
 * Loot may have been handed out before it got its cover, or identified by mistake: whoever hasn't read of it yet reads
 * what it is called now.
 */
function coverNews(
  { before, draft }: CommandContext,
  { id, purseId, name: trueName }: Pick<Holding, 'id' | 'purseId' | 'name'>,
  told: string,
): void {
  // Somebody may have another thing of the same name, and know what it is.
  const isKnown = (holderId?: string) =>
    before.holdings.some(
      (lot) => lot.id !== id && lot.purseId === holderId && lot.name === trueName && !lot.unidentified,
    )
  const isMistaken = (holderId: string | undefined, text: string) =>
    text.startsWith('Identified') && text.endsWith(` is ${trueName}`) && !isKnown(holderId)
  const event =
    draft.journal.events[before.journal.events.findLastIndex((entry) => isMistaken(entry.purseId, entry.summary))]
  if (event) event.dmOnly = true
  const { news = [] } = draft.journal
  const mistaken = news.filter((entry) => isMistaken(entry.purseId, entry.text))
  // Of what was in the treasure pool, several were told at once.
  for (const entry of mistaken) if (entry.at === mistaken.at(-1)?.at) news.splice(news.indexOf(entry), 1)
  // Of one piece, the article goes by the name: "an Idol" is "a Clay figure" again.
  const cover = (text: string) => {
    const others = text.split(piecesText(1, trueName)).map((part) => part.replaceAll(trueName, told))
    return others.join(piecesText(1, told))
  }
  for (const entry of news) {
    if (entry.purseId !== purseId) continue
    entry.text = cover(entry.text)
    if (entry.lines) entry.lines = entry.lines.map(cover)
  }
}

export const itemIdentify = defineCommand({
  kind: 'item-identify',
  schema: z.strictObject({ holdingId: id, before: unidentifiedCoverSchema }),
  describe: () => 'Identify an item',
  terms: coverTerms,
  run(context, { id: commandId, holdingId }) {
    const holding = context.find('holdings', holdingId) ?? refuse('This item no longer exists.')
    const { name, purseId, pool, unidentified: cover } = holding
    must(cover, 'This item is already identified.')
    identifyHolding(context.draft, holding, commandId, context.now)
    // Whoever may claim it decided on what it seemed to be.
    for (const hearerId of pool ? poolClaimants(context.before).map((purse) => purse.id) : [purseId])
      writeNews(context, hearerId, { ...(!pool && { goods: true }), text: `Identified: ${cover.name} is ${name}` })
  },
})

import { remembered } from '../../base/remembered.ts'
import { must } from '../../base/refusal.ts'
import type { ClosingStep } from '../../commands/command-run.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { mostPlayerShare, playerShareBytes } from '../../rules/journal/player-share.ts'
import { isUnasked } from '../../rules/review/held-up.ts'
import { waitingReviews } from '../../rules/review/review-queue.ts'

/**
 * No player of a shared campaign fills what all of them need. Whoever has more than the share already, from before there
 * was one, only gets no more.
 */
export const keepToShare: ClosingStep = (after, { before, actor, options }) => {
  if (actor.role !== 'player' || options.source === 'local') return after
  for (const purseId of actor.purseIds) {
    const bytes = playerShareBytes(after, purseId)
    must(
      bytes <= mostPlayerShare || bytes <= playerShareBytes(before, purseId),
      'Your journal entries, requests and talks with NPCs have filled your share of this campaign. Ask the DM to make space; nothing was changed.',
    )
  }
  // A player's copy tells less of what waits.
  if (!options.preview)
    for (const [asked, count] of waitingCounts(after))
      must(
        count <= mostWaiting || count <= (waitingCounts(before).get(asked) ?? 0),
        `${mostWaiting} such requests already wait for the DM. Ask again once some are answered; nothing was changed.`,
      )
  return after
}

/**
 * So many requests of a kind wait from one character, or for one property. The DM answers each, and hires and builds in
 * the same lists, which have an end.
 */
const mostWaiting = 50

const waitingCounts = remembered((table: CampaignTable): ReadonlyMap<string, number> => {
  const counts = new Map<string, number>()
  for (const { kind, who } of waitingReviews(table)) {
    const asked = `${kind} ${who}`
    if (!isUnasked(kind)) counts.set(asked, (counts.get(asked) ?? 0) + 1)
  }
  return counts
})

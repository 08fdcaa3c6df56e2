import { must } from '../../base/refusal.ts'
import type { ClosingStep } from '../../commands/command-run.ts'
import { mostPlayerShare, playerShareBytes } from '../../rules/journal/player-share.ts'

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
      'Your journal entries, requests and talks with NPCs have filled your share of this campaign. Ask the DM to make room; nothing was changed.',
    )
  }
  return after
}

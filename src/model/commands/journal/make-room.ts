import { findById } from '../../base/index-of-id.ts'
import { z } from '../../base/schema.ts'
import { type SharePart, shareLists, sharePartNames } from '../../rules/journal/player-share.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'

const partText: Readonly<Record<SharePart, string>> = {
  private: 'private journal entries',
  shared: 'journal entries for the party',
  requests: 'waiting and declined requests',
  talk: 'conversations with NPCs',
}

/** The DM takes what a character's player wrote or asked for out of a campaign that gets too large. */
export const shareClear = defineCommand({
  kind: 'share-clear',
  anyTurn: true,
  // Held back, it would take along what the player has written since.
  needsConnection: true,
  schema: z.strictObject({ purseId: z.string().min(1).max(150), part: z.enum(sharePartNames) }),
  describe: ({ part }) => `Remove ${partText[part]} of a character`,
  run(context, { purseId, part }) {
    const { before, draft } = context
    let count = 0
    for (const { part: kind, listIn, ownerOf } of shareLists) {
      const records = kind === part ? (listIn(before) ?? []) : []
      const kept = records.filter((record) => ownerOf(record) !== purseId)
      if (kept.length === records.length) continue
      count += records.length - kept.length
      const list = listIn(draft) as object[]
      list.splice(0, list.length, ...kept)
    }
    if (count === 0) return nothingChanged
    const purse = findById(before.purses, purseId)
    const removed = `The DM made space in the campaign: ${partText[part]} of ${purse?.name ?? 'a removed character'} removed (${count}).`
    if (purse) context.writeNote({ to: 'dm', purseId, text: removed })
    return context.writeEvent({ summary: removed, purseId })
  },
})

/**
 * Ended sessions forget which lines were in the ledger when they began and ended: they go by the time then. In years of
 * play, these lists grow larger than all else.
 */
export const sessionLinesClear = defineCommand({
  kind: 'session-lines-clear',
  anyTurn: true,
  schema: z.strictObject({}),
  describe: () => 'Shorten ended sessions',
  run(context) {
    const { sessions } = context.before.journal
    const isLong = ({ endedAt, startLedgerIds, endLedgerIds }: (typeof sessions)[number]) =>
      endedAt !== undefined && (startLedgerIds ?? endLedgerIds) !== undefined
    if (!sessions.some(isLong)) return nothingChanged
    context.draft.journal.sessions = sessions.map((session) => {
      if (!isLong(session)) return session
      const { startLedgerIds: _start, endLedgerIds: _end, ...rest } = session
      return rest
    })
    return context.writeEvent({ dmOnly: true, summary: 'Made space in the campaign: ended sessions go by their times' })
  },
})

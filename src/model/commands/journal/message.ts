/*
 * Puts one note into the campaign after a row of checks on who writes, to whom and under which
 * purse. The checks read the table as it stood before the command, and the draft is touched last,
 * so a refused message adds nothing.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { defineCommand } from '../define-command.ts'

/** A message from the DM, or from a player's character. */
export const message = defineCommand({
  kind: 'message',
  forPlayers: true,
  forHidden: true,
  anyTurn: true,
  schema: z.object({
    to: z.enum(['party', 'dm', 'player']),
    recipientId: id.optional(),
    purseId: z.string().max(150),
    text: z.string().trim().min(1).max(500),
  }),
  describe: ({ to }) => `Message to ${to} · text kept in recovery export`,
  run(context, { id: noteId, to, recipientId, purseId, text }) {
    const { actor, before } = context
    // The command's own ID becomes the note's, so it has to be free among the notes.
    must(!before.notes.some((note) => note.id === noteId), 'That message ID already identifies a different message.')
    if (actor.role === 'player') must(context.ownPurse(purseId).kind === 'character', 'Send as your character.')
    // A player whose purse isn't shown can still reach the DM, but neither the party nor another
    // player.
    must(
      actor.role === 'dm' || to === 'dm' || context.shownPurse(purseId),
      'Only the DM can hear this character now. Write to the DM.',
    )
    if (to === 'player') {
      // A left-out `recipientId` finds no purse and is refused below, as is writing to oneself.
      const recipient = before.purses.find((purse) => purse.id === recipientId)
      must(
        actor.role === 'player' &&
          recipientId !== purseId &&
          recipient?.kind === 'character' &&
          recipient.control !== 'npc',
        'Choose another player character.',
      )
    }
    must(to !== 'dm' || before.purses.some((purse) => purse.id === purseId), 'Choose a recipient.')
    context.draft.notes.push({
      id: noteId,
      at: context.now,
      from: actor.role,
      to,
      ...(to === 'player' && { recipientId }),
      purseId,
      text,
    })
  },
})

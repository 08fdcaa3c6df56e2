import { recordReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { id } from '../fields.ts'
import { inTalkOrder, type ChatNote, type NoteHead } from '../notes/chat-note.ts'

/**
 * Who wrote when in the last ended session. Its messages are in its report, which is as large as a campaign: this alone
 * tells whether somebody has yet to read there.
 */
export const lastTalkSchema = z.object({
  reportId: id,
  /** The last message of each writer in each conversation. */
  notes: z.array(
    z.object({
      id: z.string(),
      at: z.number(),
      from: z.enum(['dm', 'player']),
      to: z.enum(['party', 'dm', 'player']),
      purseId: z.string(),
      recipientId: z.string().optional(),
      seatId: dmOnly(z.string().optional()),
      recipientSeatId: dmOnly(z.string().optional()),
    }),
  ),
})

type LastTalk = z.infer<typeof lastTalkSchema>

export const readLastTalk = recordReader(lastTalkSchema)

export function lastTalkOf(reportId: string, notes: readonly ChatNote[]): LastTalk {
  const last = new Map<string, NoteHead>()
  for (const { text: _, ...note } of inTalkOrder(notes))
    last.set(JSON.stringify([note.from, note.to, note.purseId, note.recipientId]), note)
  return { reportId, notes: [...last.values()] }
}

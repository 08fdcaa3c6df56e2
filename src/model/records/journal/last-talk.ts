import { recordReader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { dmOnly, told } from '../who-reads.ts'
import { id } from '../fields.ts'
import { inTalkOrder, type ChatNote, type NoteHead } from '../notes/chat-note.ts'

/**
 * Who wrote when in ended sessions: in the last one, and to somebody alone also before, for whoever misses some. The
 * messages are in the reports, which are as large as a campaign: this alone tells whether somebody has yet to read there.
 */
export const lastTalkSchema = z.object({
  reportId: id,
  /** The last message of each writer in each conversation of a session, the oldest session first. */
  notes: z.array(
    z.object({
      /** Where it stands. Older campaigns name only the last report. */
      reportId: told(id.optional()),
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

/** So many are kept of earlier sessions. */
const mostEarlier = 100

/** A message in the report of an ended session. */
export type TalkHead = NoteHead & { reportId?: string | undefined }

type LastTalk = z.infer<typeof lastTalkSchema>

export const readLastTalk = recordReader(lastTalkSchema)

export function lastTalkOf(reportId: string, notes: readonly ChatNote[], before?: LastTalk): LastTalk {
  const last = new Map<string, TalkHead>()
  for (const { text: _, ...note } of inTalkOrder(notes))
    last.set(JSON.stringify([note.from, note.to, note.purseId, note.recipientId]), { reportId, ...note })
  const earlier = before?.notes.filter(({ to }) => to !== 'party').slice(-mostEarlier) ?? []
  return { reportId, notes: [...earlier.map((note) => ({ reportId: before?.reportId, ...note })), ...last.values()] }
}

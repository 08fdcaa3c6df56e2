/*
 * Adds an entry to the campaign's journal after checking who writes it, for whom and what it links
 * to. One command serves three kinds of entry: a plain note, a session recap, known by its command
 * id, and a loot summary, known by its provenance. The checks read the table as it was before the
 * command, and only the last step writes to the draft. A loot summary that was already kept for
 * the same encounter ends early without a change, so sending it again does no harm.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { encounterLootKey, encounterLootProvenanceSchema } from '../../records/journal/journal-entry.ts'
import { canSeeQuest } from '../../rules/quests/quest-knowers.ts'
import { isRecapEntryId, recapEntryId } from '../../view/recap/recap-text.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'

const fields = z.object({
  title: z.string().trim().min(1).max(100),
  text: z.string().max(12_000),
  visibility: z.enum(['dm', 'party', 'player']),
  purseId: z.string(),
  reportIds: z.array(id).max(10_000).default([]),
  provenance: encounterLootProvenanceSchema.optional(),
  questId: id.optional(),
})

type Note = z.output<typeof fields>

const takenId = 'This journal entry identity already exists.'

/** An entry in the campaign's journal: somebody's own, the recap of a session, or the summary of an encounter's loot. */
export const journalNote = defineCommand({
  kind: 'journal-note',
  forPlayers: true,
  // To write something down is no move in the game.
  anyTurn: true,
  schema: fields,
  // Names the visibility but neither title nor text, so the description doesn't give away what a
  // private note says.
  describe: ({ visibility }) => `Journal entry · ${visibility} visibility · text kept in recovery export`,
  written: ({ title, text }) => [title, text].filter(Boolean),
  // The id and kind are split off because the rest of the note is spread into the stored entry as
  // it is.
  run(context, { id: commandId, kind: _, ...note }) {
    const { journal } = context.before
    const entries = journal.entries ?? []
    if (note.provenance || note.visibility === 'dm') context.assertDm()
    if (isRecapEntryId(commandId)) assertRecap(context, commandId, note)
    // A player must own the named character even for a party entry. The DM has to name one only
    // when the entry is for a player, so recaps and loot summaries can go without.
    if (context.actor.role === 'player' || note.visibility === 'player')
      must(context.ownPurse(note.purseId).kind === 'character', 'Choose your character.')
    // Without any report ids this holds, even where the journal has no reports at all.
    must(
      note.reportIds.every((reportId) => journal.reports?.some((report) => report.id === reportId)),
      'Session report not found.',
    )
    must(!note.provenance || !note.questId, 'A loot summary cannot be a quest note.')
    const quest = note.questId ? findById(journal.quests?.quests ?? [], note.questId) : undefined
    // A quest that doesn't exist and one that the writer may not see get the same answer, so the
    // refusal doesn't reveal a hidden quest.
    must(
      !note.questId || (quest && canSeeQuest(context.before, quest, context.actor)),
      'This quest is not in your quest log.',
    )

    const { provenance } = note
    if (provenance) {
      // A receipt belongs to one encounter. After r1 was summed up for e1, the same pair changes
      // nothing, while r1 with e2 is refused. This has to come before the check for taken ids,
      // which would refuse the harmless repeat as well.
      const earlier = entries.find((entry) => entry.provenance?.receiptId === provenance.receiptId)
      assertLootSummary(context, note)
      must(
        !earlier || earlier.provenance?.encounterId === provenance.encounterId,
        'This award receipt already belongs to another encounter summary.',
      )
      if (earlier) return nothingChanged
    }
    // A loot summary takes its id from the receipt, not from the command: receipt r1 gives
    // "encounter-loot:r1", whichever command brings it.
    const entryId = provenance ? encounterLootKey(provenance.receiptId) : commandId
    must(!entries.some((entry) => entry.id === entryId), takenId)
    context.draft.journal.entries ??= []
    context.draft.journal.entries.push({ ...note, id: entryId, at: context.now, authorId: context.actor.id })
    return undefined
  },
})

/**
 * The command id itself names the session, as "recap:s1" does for s1, and becomes the entry's id.
 * That is why a session can have only one recap.
 */
function assertRecap(context: CommandContext, commandId: string, note: Note): void {
  context.assertDm()
  const { sessions, entries } = context.before.journal
  const isPlain = !note.purseId && note.reportIds.length === 0 && !note.questId && !note.provenance
  must(note.visibility === 'party' && isPlain, 'A session recap is shared as a party journal entry.')
  must(
    sessions.some((session) => recapEntryId(session.id) === commandId),
    'Choose an existing campaign session for this recap.',
  )
  if (entries?.some((entry) => entry.id === commandId)) refuse("This session's recap is already shared.")
}

function assertLootSummary({ before }: CommandContext, note: Note): void {
  must(
    note.visibility === 'party' && !note.purseId && note.reportIds.length === 0,
    'A loot summary must be a party journal entry without private attachments.',
  )
  // The session is optional here, but one that is named must exist.
  const sessionId = note.provenance?.sessionId
  must(
    !sessionId || before.journal.sessions.some((session) => session.id === sessionId),
    'Choose an existing campaign session for this loot summary.',
  )
}

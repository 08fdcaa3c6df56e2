/*
 * Shows a player one quest: its sheet with tags and actions, its chronicle, and the player's
 * private notes. Marks for what is new are measured against the quest state as it was when this
 * view was mounted, not as it is now. Notes are written as a draft per quest and sent as a journal
 * command, and the draft is given up only once that command has succeeded.
 */
import { Pin } from 'lucide-react'
import { useState } from 'react'
import { isQuestUnseen, useQuestState } from '#ledger/quests/quest-state.ts'
import { useQuestCommand } from '#shell/use-quest-command.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { cutText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest, QuestObjective } from '#model/records/quests/quest.ts'
import { questAudienceCharacters } from '#model/rules/quests/quest-knowers.ts'
import { questAudienceLabel } from '#model/rules/quests/quest-labels.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useBetweenSessions } from '#shell/drafts/use-between-sessions.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { useWriter } from '../use-writer.tsx'
import { ShowOnMap } from './followed-quest-card.tsx'
import { QuestSheet } from './quest-sheet.tsx'
import { PartHead, QuestChronicle } from './quest-views.tsx'

interface PlayerQuestDetailProps {
  table: CampaignTable
  quest: Quest
  following: boolean
  /**
   * Called both to follow and to stop following, as the same button serves for either; the caller
   * has to tell them apart by following.
   */
  onFollow: () => void
}

const statusLabels = { active: 'Active', completed: 'Done', failed: 'Failed' } as const

/** One quest as a player has it, with what the player wrote on it. */
export function PlayerQuestDetail({ table, quest, following, onFollow }: PlayerQuestDetailProps) {
  const seat = useSeat()
  const { state } = useQuestState()
  // The log marks the quest as seen at once: what is new is told by the look before.
  const [before] = useState(state)
  // Undefined if the quest had no seen mark at that time.
  const seenAt = before.seen[quest.id]
  // Only open objectives that changed after the last look are marked. With seenAt at 100, a change
  // at 150 is new and one at 90 isn't; a missing changedAt counts as 0. In a quest without a seen
  // mark no objective is marked, since there is no earlier look to compare with.
  const isNew = ({ state: now, changedAt = 0 }: QuestObjective) =>
    seenAt !== undefined && now === 'open' && changedAt > seenAt
  return (
    <div className="quest-opened">
      <article className="quest-sheet sheet" data-tone="paper">
        <QuestSheet
          table={table}
          quest={quest}
          purseIds={seat.purseIds}
          isNew={isNew}
          tags={
            <p className="quest-tags">
              <Badge>{statusLabels[quest.status]}</Badge>
              {quest.main && <Badge tone="role">Main</Badge>}
              {isQuestUnseen(before, quest) && <Badge tone="strong">Updated</Badge>}
              {quest.audience.kind === 'characters' && <Badge>{questAudienceLabel(table, quest, seat)}</Badge>}
            </p>
          }
          actions={
            <div className="quest-acts">
              {quest.status === 'active' && (
                <Button variant={following ? 'secondary' : 'primary'} aria-pressed={following} onClick={onFollow}>
                  <Pin className="ico" aria-hidden />
                  {following ? 'Following' : 'Follow this quest'}
                </Button>
              )}
              <ShowOnMap table={table} quest={quest} />
            </div>
          }
        />
      </article>
      <div className="grid content-start gap-6">
        <section aria-label="Chronicle">
          <PartHead>Chronicle</PartHead>
          <QuestChronicle quest={quest} table={table} />
        </section>
        <QuestPrivateNotes table={table} quest={quest} />
      </div>
    </div>
  )
}

/**
 * The note needs a character as its writer. While that is undecided, the question is shown above
 * the save button, which stays disabled until there is a writerId.
 */
function QuestPrivateNotes({ table, quest }: Pick<PlayerQuestDetailProps, 'table' | 'quest'>) {
  const { writerId, question, askAgain } = useWriter(questAudienceCharacters(table, quest))
  // The quest's id is part of the form name, so unfinished notes on different quests don't get
  // mixed up.
  const edit = useDraft({
    form: `quest-note/${quest.id}`,
    subject: 'quest note',
    blank: () => ({ text: '' }),
    // Trimmed like the words that are sent, so a draft of mere spaces comes out as empty text.
    textOf: (note) => note.text.trim(),
  })
  const { text } = edit.draft
  const betweenSessions = useBetweenSessions()
  const { busy, run } = useQuestCommand()
  // The key covers everything that varies in the command: quest, text and writer. Joining them as
  // JSON keeps the parts apart, so different values can't run together into the same key.
  const { commandId, renew } = useCommandId(JSON.stringify([quest.id, text, writerId]))
  const words = text.trim()
  // Without a writer or a question to find one, the whole section is left out, earlier notes
  // included. The hooks above have to run first.
  if (!writerId && !question) return null
  // The table may have no journal entries yet. Of those it has, just the ones with player
  // visibility that belong to this quest are shown.
  const notes = (table.journal.entries ?? []).filter(
    ({ visibility, questId }) => visibility === 'player' && questId === quest.id,
  )
  const save = async () => {
    // The title is made from the quest's and cut to 100 characters, so a long quest title can't
    // make it longer than that.
    const note = { title: cutText(`Notes · ${quest.title}`, 100), text: words, visibility: 'player' } as const
    const about = { purseId: writerId, reportIds: [], questId: quest.id }
    const isSaved = await run(
      { id: commandId, kind: 'journal-note', ...note, ...about },
      'Note saved. Only you can read it.',
    )
    // After a failure the draft, the writer and the command id stay as they are, so pressing the
    // button again sends the same note under the same id.
    if (!isSaved) return
    // Empties the field, now that the text is stored as a note.
    edit.discard()
    askAgain()
    // Asks for a fresh id, so that the next note isn't sent under the one just used, even if it
    // has the same words.
    renew()
  }
  return (
    <section aria-label="My notes" className="grid gap-2">
      <PartHead aside={<span className="small">Private · only you see these</span>}>My notes</PartHead>
      {notes.map((note) => (
        <p key={note.id} className="whitespace-pre-line">
          {note.text}
        </p>
      ))}
      <TextArea
        aria-label="Add a private note"
        placeholder="Add a private note"
        maxLength={4000}
        {...edit.field('text')}
      />
      <DraftNotice of={edit} />
      {betweenSessions && <p className="small hint">{betweenSessions}</p>}
      {question}
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={busy || !words || !writerId}
        onClick={() => void save()}
      >
        Save note
      </Button>
    </section>
  )
}

/*
 * Lists the quests given by one NPC as links into the quest log, each with a short line on where
 * it stands. The DM can also write a new quest here, with the NPC already passed on as its giver.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { isQuestShared, nextOpenObjective, questsGivenBy } from '#model/rules/quests/quest-lists.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { QuestEditor } from './quest-editor.tsx'
import { objectiveStateLabels, questLogPath } from './quest-views.tsx'

/**
 * Translates a quest's status into an objective's state, so that the labels for objectives serve
 * for quests too.
 */
const states = { active: 'open', completed: 'done', failed: 'failed' } as const

function stateOf(quest: Quest): string {
  // Comes first, so a draft is marked as such even if it has open objectives.
  if (!isQuestShared(quest)) return 'Draft · only you'
  // An open objective wins over the status. A completed quest with none left gets the label for
  // done.
  return nextOpenObjective(quest)?.text ?? objectiveStateLabels[states[quest.status]]
}

/** The quests that somebody gave, for where that person is shown. */
export function NpcQuestStrip({ npcId, name }: { npcId: string; name: string }) {
  const seat = useSeat()
  const table = useTable()
  const [isWriting, setWriting] = useState(false)
  const quests = table ? questsGivenBy(table, npcId, seat) : []
  // A player sees nothing if there are no quests, while the DM still gets the section, as it holds
  // the button for a new one. The return has to stay below the hooks, which must run on each
  // render.
  if (!table || (seat.role === 'player' && quests.length === 0)) return null
  const title = `Quests from ${name}`
  // Saving and cancelling both just close the editor.
  const close = () => setWriting(false)
  return (
    <section aria-label={title}>
      <ul>
        {quests.map((quest) => (
          <li key={quest.id}>
            <AppLink href={questLogPath(quest.id)} className="list-line quest-glance">
              <span className="quest-text">
                <span className="name">{quest.title}</span>
                <span className="small hint">{stateOf(quest)}</span>
              </span>
            </AppLink>
          </li>
        ))}
      </ul>
      {seat.role === 'dm' && !isWriting && (
        <Button variant="secondary" className="mt-2" onClick={intoNewRow(() => setWriting(true))}>
          <Plus className="ico" aria-hidden />
          New quest from {name}
        </Button>
      )}
      {isWriting && <QuestEditor table={table} giverNpcId={npcId} onSaved={close} onCancel={close} />}
    </section>
  )
}

/*
 * Shows a player either one opened quest or the tabbed lists of quests in play, done and failed.
 * Which of the two appears depends on whether `questId` finds a quest among those of the campaign.
 * Both views share the quest state of this seat: following a quest in its detail puts it on the
 * card above the active list, and bringing an opened quest into sight marks it as seen, which the
 * rows consult for their `updated` flag.
 */
import { useState } from 'react'
import { isQuestUnseen, useQuestState } from '#ledger/quests/quest-state.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { campaignQuests, groupQuests } from '#model/rules/quests/quest-lists.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { useOpenRecord } from '#ui/lists/list-with-record.tsx'
import { useOnceInSight } from '#ui/use-once-in-sight.ts'
import { FollowedQuestCard } from './followed-quest-card.tsx'
import { PlayerQuestDetail } from './player-quest-detail.tsx'
import { type QuestLogProps, QuestRow } from './quest-views.tsx'

const lists = [
  ['play', 'Active', 'No quests yet. When your DM shares a quest with you, it appears here.'],
  ['done', 'Done', 'No finished quests yet.'],
  ['failed', 'Failed', 'No failed quests.'],
] as const

/** What a player's characters know of the party's quests. */
export function PlayerQuestLog({ table, questId, open }: QuestLogProps) {
  const { purseIds } = useSeat()
  const { state, follow, markSeen } = useQuestState()
  const [tab, setTab] = useState<(typeof lists)[number][0]>('play')
  const quests = campaignQuests(table)
  // An id that matches no quest leaves this undefined, and the lists are shown instead.
  const quest = questId === undefined ? undefined : findById(quests, questId)
  const { register, record } = useOpenRecord(quest?.id)
  // The hooks stand above the early return below, because React needs them to run in the same
  // order on each render.
  useOnceInSight(quest, (shown) => {
    if (shown) markSeen(shown)
  })

  if (quest) {
    // One id is held, so at most one quest counts as followed. Pressing the button on that quest
    // passes undefined, which ends the following.
    const isFollowing = state.follow === quest.id
    return (
      <div key={quest.id} ref={record} tabIndex={-1} className="quest-record grid gap-3">
        <LinkButton className="justify-self-start" onClick={() => open()}>
          <span className="arrow arrow--back">←</span> Quest log
        </LinkButton>
        <PlayerQuestDetail
          table={table}
          quest={quest}
          following={isFollowing}
          onFollow={() => follow(isFollowing ? undefined : quest.id)}
        />
      </div>
    )
  }

  const groups = groupQuests(table)
  // Tells a pause from a first visit: with two finished quests and none active the hint reads "No
  // active quests.", while a player without quests gets the longer text from `lists`.
  const isBetween = tab === 'play' && quests.length > 0
  // The followed quest may have been closed since, so the card below also asks for the status
  // `active`.
  const followed = state.follow === undefined ? undefined : findById(quests, state.follow)
  // An empty array drops out of `flatMap`, so purses that are missing or not a character's leave
  // no gap between the names.
  const names = purseIds.flatMap((id) => {
    const purse = findById(table.purses, id)
    return purse?.kind === 'character' ? purse.name : []
  })
  return (
    <div className="quest-log">
      {tab === 'play' && followed?.status === 'active' && (
        <FollowedQuestCard table={table} quest={followed} open={() => open(followed.id)} />
      )}
      <div className="quest-list">
        <div className="quest-tools">
          <Tabs
            label="Quest lists"
            look="heads"
            prefix="quests"
            current={tab}
            onChange={setTab}
            tabs={lists.map(([id, label]) => ({ id, label, count: groups[id].length }))}
          />
          <p className="caps hint">{names.join(', ') || 'Your character'}</p>
        </div>
        <div ref={register} tabIndex={-1} {...tabPanel('quests', tab)}>
          <ul>
            {groups[tab].map((entry) => (
              <QuestRow
                key={entry.id}
                quest={entry}
                table={table}
                onOpen={() => open(entry.id)}
                updated={isQuestUnseen(state, entry)}
                followed={state.follow === entry.id}
              />
            ))}
          </ul>
          {groups[tab].length === 0 && (
            <p className="hint py-3">{isBetween ? 'No active quests.' : lists.find(([id]) => id === tab)?.[2]}</p>
          )}
        </div>
      </div>
    </div>
  )
}

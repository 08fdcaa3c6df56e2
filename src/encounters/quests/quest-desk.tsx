/*
 * Lays out the DM's quest lists with tabs and a search, and beside them the editor for the quest
 * named by `questId` or for a new one. The open quest determines the tab at first and again
 * whenever its list changes, while the DM may switch tabs freely in between. The search filters
 * the chosen list and also counts hits in the others, which are offered as links when the chosen
 * one shows nothing.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { clsx } from 'clsx'
import { findById } from '#model/base/index-of-id.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { placeLabel, questGiverName } from '#model/rules/quests/quest-labels.ts'
import { campaignQuests, groupQuests, type QuestBucket, questBucket } from '#model/rules/quests/quest-lists.ts'
import { useChanged } from '#platform/use-changed.ts'
import { Button } from '#ui/controls/button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { useOpenRecord } from '#ui/lists/list-with-record.tsx'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { matcher } from '#model/base/search.ts'
import { QuestEditor } from './quest-editor.tsx'
import { type QuestLogProps, QuestRow } from './quest-views.tsx'

/**
 * The order here is the order of the tabs, and the third text shows when a list is empty.
 * `satisfies` checks that each key is a known bucket, not that every bucket is present, so a new
 * bucket has to be added by hand.
 */
const lists = [
  ['play', 'In play', 'No quests in play. Write one with New quest, then choose who knows about it.'],
  ['drafts', 'Drafts', 'No drafts. New quests start here, visible only to you.'],
  ['done', 'Done', 'Nothing here.'],
  ['failed', 'Failed', 'Nothing here.'],
  ['archived', 'Archived', 'Nothing here.'],
] as const satisfies readonly (readonly [QuestBucket, string, string])[]

/** The DM's quests: the lists, and beside them the one that is written or played. */
export function QuestDesk({ table, questId, open }: QuestLogProps) {
  // The word `new` takes the place of an id here and opens an empty editor.
  const isNew = questId === 'new'
  // An id that finds no quest gives undefined, and the lists then stand alone without an editor.
  const quest = questId && !isNew ? findById(campaignQuests(table), questId) : undefined
  const bucket = quest && questBucket(quest)
  const [tab, setTab] = useState<QuestBucket>(bucket ?? 'play')
  // Revealing a draft, for example, moves it to another list, and the tab goes along so that its
  // row stays in view. `useChanged` comes first because a hook must run on each render; after
  // `bucket &&` it would be skipped whenever no quest is open. With no bucket the tab stays as it
  // is.
  if (useChanged(bucket) && bucket) setTab(bucket)
  const [query, setQuery] = useState('')
  // These groups are not narrowed by the search, so the counts on the tabs stay whole while
  // someone types. They also tell a list without hits from one that is really empty.
  const groups = groupQuests(table)
  const match = matcher(query)
  // A quest is found by its title, its giver or any of its places, in the wording the DM reads and
  // not by ids.
  const isFound = (candidate: Quest) =>
    match(
      candidate.title,
      questGiverName(table, candidate),
      ...candidate.locationIds.map((id) => placeLabel(table, id)),
    )
  const shown = groups[tab].filter(isFound)
  // The chosen list is given an empty array, so its length is 0 and it drops out. If one finished
  // quest matches while the tab is In play, this yields "1 in Done". With an empty search all
  // quests match, so an empty list still points to the filled ones.
  const elsewhere = lists.flatMap(([id, label]) => {
    const { length } = id === tab ? [] : groups[id].filter(isFound)
    return length > 0 ? { id, text: `${length} in ${label}` } : []
  })
  // It also serves as the React key of the editor. Going from one quest to another, or from `new`
  // to the saved id, mounts a fresh editor, so no open sheet or other component state carries
  // over.
  const openId = isNew ? 'new' : quest?.id
  const isOpen = openId !== undefined
  const { register, record } = useOpenRecord(openId)

  return (
    <div className={clsx('quest-desk', isOpen && 'is-open')}>
      <div className="quest-tools">
        <Tabs
          label="Quest lists"
          look="heads"
          prefix="quests"
          current={tab}
          onChange={setTab}
          tabs={lists.map(([id, label]) => ({ id, label, count: groups[id].length }))}
        />
        <SearchField
          label="Search quests, givers, places"
          placeholder="Search quests, givers, places"
          value={query}
          onChange={setQuery}
        />
        <Button
          variant={questId || groups.play.length + groups.drafts.length > 0 ? 'secondary' : 'primary'}
          onClick={() => open('new')}
        >
          <Plus className="ico" aria-hidden />
          New quest
        </Button>
      </div>
      <div ref={register} tabIndex={-1} className="quest-list" {...tabPanel('quests', tab)}>
        <ul>
          {shown.map((entry) => (
            <QuestRow
              key={entry.id}
              quest={entry}
              table={table}
              selected={entry === quest}
              onOpen={() => open(entry.id)}
            />
          ))}
        </ul>
        {shown.length === 0 && (
          <p className="hint py-3">
            {groups[tab].length > 0 ? 'No quests match.' : lists.find(([id]) => id === tab)?.[2]}
            {elsewhere.length > 0 && (
              <span className="flex flex-wrap gap-x-4">
                {elsewhere.map(({ id, text }) => (
                  <LinkButton key={id} onClick={() => setTab(id)}>
                    {text} <span className="arrow">→</span>
                  </LinkButton>
                ))}
              </span>
            )}
          </p>
        )}
        <p className="small hint py-3">
          Players see only quests you reveal to them. DM notes and hidden objectives are never sent.
        </p>
      </div>
      {isOpen && (
        <div key={openId} ref={record} tabIndex={-1} className="quest-record">
          <QuestEditor
            table={table}
            quest={quest}
            onBack={() => open()}
            {...(isNew && { onCancel: () => open(), onSaved: (id: string) => open(id, true) })}
            onDeleted={() => open(undefined, true)}
          />
        </div>
      )}
    </div>
  )
}

/*
 * Shows the quests that have something on a map as a list of toggle buttons, with the open
 * objectives of the chosen one below. The panel keeps no state itself: filter and choice come in
 * with `quests`, clicks go back through `change` and `choose`, and the next render shows the
 * result. For the DM it adds tools that work on the same choice.
 */
import { clsx } from 'clsx'
import { useQuestState } from '#ledger/quests/quest-state.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { placeLabel } from '#model/rules/quests/quest-labels.ts'
import { groupQuests, isQuestShared, nextOpenObjective } from '#model/rules/quests/quest-lists.ts'
import type { QuestOnMap } from '#model/rules/quests/quest-map.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import type { QuestsOnMap } from './use-quests-on-map.ts'
import './quests.css'

/**
 * Imported dynamically because nobody but the DM gets these tools rendered; a static import would
 * load their code with the panel for players too.
 */
const QuestMapTools = lazyPart(async () => (await import('./quest-map-tools.tsx')).QuestMapTools, '')

/**
 * The keys go straight into `view.filter`, so they have to stay equal to the values that type
 * allows.
 */
const filters = { all: 'Show all', followed: 'Only followed', none: 'None' }

interface QuestsPanelProps {
  quests: QuestsOnMap
  map: MapRecord
  table: CampaignTable
  isDm: boolean
  onClose: () => void
}

/** What the quests have on this map; the DM puts it there. */
export function QuestsPanel({ quests, map, table, isDm, onClose }: QuestsPanelProps) {
  const { list, view, change, chosenId, choose } = quests
  const { follow } = useQuestState().state
  // Undefined while nothing is chosen, and also when the chosen quest has nothing on this map. The
  // details are then left out, but the DM's tools still get `chosenId`, so a quest can be picked
  // before it has a place here.
  const chosen = list.find(({ quest }) => quest.id === chosenId)
  const { play, drafts } = groupQuests(table)
  // Counts quests of the whole table rather than of this map, so the hint to pick one below
  // doesn't appear when there is none to pick.
  const hasQuests = play.length + drafts.length > 0
  return (
    <SidePanel id="map-quests" title="Quests" closeLabel="Close quests" className="map-quests" onClose={onClose}>
      <SegmentedControl
        label="Quests on the map"
        options={filters}
        value={view.filter}
        onChange={(filter) => change({ filter })}
      />
      {list.length === 0 && (
        <p className="hint">
          {isDm
            ? `No quest has a pin, place or area on this map.${hasQuests ? ' Pick a quest below to add one.' : ''}`
            : 'No quest you know has anything on this map.'}
        </p>
      )}
      <ul>
        {list.map(({ quest }) => {
          const isFollowed = quest.id === follow
          const isDraft = isDm && !isQuestShared(quest)
          // Parts that don't apply are false or undefined and get filtered out before joining: a
          // followed, shared quest without an open objective reads just "Following", with no stray
          // dot.
          const about = [isFollowed && 'Following', nextOpenObjective(quest)?.text, isDraft && 'Draft']
          return (
            <li key={quest.id}>
              <button
                type="button"
                className={clsx('map-quest', quest.id === chosenId && 'is-chosen')}
                aria-pressed={quest.id === chosenId}
                onClick={() => choose(quest.id)}
              >
                <strong>{quest.title}</strong>
                <span className="small hint">{about.filter(Boolean).join(' · ')}</span>
              </button>
            </li>
          )
        })}
      </ul>
      {chosen && <ChosenQuest {...chosen} table={table} />}
      {isDm && <QuestMapTools map={map} table={table} chosenId={chosenId} choose={choose} />}
    </SidePanel>
  )
}

/**
 * Takes an entry of the panel's list spread into props, so its open objectives come ready-made and
 * aren't worked out again here.
 */
function ChosenQuest({ quest, openObjectives, table }: QuestOnMap & { table: CampaignTable }) {
  return (
    <section aria-label={`On the map: ${quest.title}`} className="map-quest-chosen">
      <h3 className="subheading">{quest.title}</h3>
      {openObjectives.length === 0 && <p className="hint">No open objectives.</p>}
      <ul>
        {openObjectives.map(({ id, text, locationId }) => (
          <li key={id}>
            {text}
            {locationId && <span className="small hint">{placeLabel(table, locationId)}</span>}
          </li>
        ))}
      </ul>
      <ArrowLink href={`/features/quests?quest=${encodeURIComponent(quest.id)}`}>Open the quest log</ArrowLink>
    </section>
  )
}

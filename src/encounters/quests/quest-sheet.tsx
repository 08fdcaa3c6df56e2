/*
 * Draws a quest for a player, from its title and giver down to objectives, reward and renown. It
 * keeps no state and doesn't look at the `hidden` flag of an objective: what the reader sees is
 * settled by the quest and table passed in. Parts without content leave themselves out, except the
 * objectives, which say that there are none yet.
 */
import type { ReactNode } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest, QuestObjective } from '#model/records/quests/quest.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { placeLabel } from '#model/rules/quests/quest-labels.ts'
import { questProgress } from '#model/rules/quests/quest-lists.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { Person } from '#ui/icons/person.tsx'
import { PartHead, QuestMark, settledLabel } from './quest-views.tsx'
import { renownRewardText } from './renown-reward-text.ts'

interface QuestSheetProps {
  /** What the reader has of the campaign. */
  table: CampaignTable
  quest: Quest
  /** The reader's own purses. */
  purseIds: readonly string[]
  /** Above the title. */
  tags?: ReactNode
  /** What can be done with the quest. */
  actions?: ReactNode
  /**
   * Asked for each objective on every render. Without it no step is marked as new.
   */
  isNew?: (objective: QuestObjective) => boolean
}

/** A quest as a player reads it. */
export function QuestSheet({ table, quest, purseIds, tags, actions, isNew }: QuestSheetProps) {
  // A total of 0 hides the tally, so the heading never reads "0 of 0 done".
  const { done, total } = questProgress(quest)
  const { rewardText, rewardLinks } = quest
  // Ids that yield no label are dropped, and if none is left the whole "Where" line goes, instead
  // of showing stray separators.
  const places = quest.locationIds.map((id) => placeLabel(table, id)).filter(Boolean)
  // The reward part appears for a text, for links or for both. A link without a label is called
  // "Receipt", and its key joins kind and id so that the same id under two kinds stays distinct.
  // The hint about payment shows only while the quest is active.
  return (
    <>
      <div>
        {tags}
        <h2 className="heading py-2">{quest.title}</h2>
        {places.length > 0 && <p className="small hint">Where: {places.join(' · ')}</p>}
        <QuestGiver table={table} quest={quest} />
      </div>
      {quest.summary && <p className="font-serif whitespace-pre-line">{quest.summary}</p>}
      {actions}
      <section aria-label="Objectives">
        <PartHead
          aside={
            total > 0 && (
              <span className="small">
                {done} of {total} done
              </span>
            )
          }
        >
          Objectives
        </PartHead>
        {quest.objectives.length === 0 && <p className="hint py-2">No objectives yet.</p>}
        <ul className="quest-steps">
          {quest.objectives.map((objective) => (
            <QuestStep key={objective.id} table={table} objective={objective} isNew={isNew?.(objective)} />
          ))}
        </ul>
      </section>
      {(rewardText || rewardLinks.length > 0) && (
        <section aria-label="Reward promised">
          <PartHead>Reward promised</PartHead>
          {rewardText && <p className="subheading pt-1">{rewardText}</p>}
          {rewardLinks.map(({ kind, id, label = 'Receipt' }) => (
            <Badge key={`${kind}:${id}`}>Linked: {label}</Badge>
          ))}
          {quest.status === 'active' && <p className="small hint">Your DM pays rewards when the quest is done.</p>}
        </section>
      )}
      <QuestRenownList table={table} quest={quest} purseIds={purseIds} />
    </>
  )
}

/**
 * Giver and faction are looked up separately, so either can show without the other. An id that is
 * absent or finds nothing leaves out its own line only.
 */
function QuestGiver({ table, quest }: { table: CampaignTable; quest: Quest }) {
  const giver = quest.giverNpcId && findById(readWorld(table.journal.world).npcs, quest.giverNpcId)
  const faction = quest.giverFactionId && findById(table.journal.factions ?? [], quest.giverFactionId)
  // This is where the giver is according to the table, which may differ from the places the quest
  // names. A null location is turned into undefined before the lookup.
  const place = giver && placeLabel(table, giver.locationId ?? undefined)
  // The giver's id is encoded for the link, so a character such as `&` stays within the `npc`
  // value.
  return (
    <>
      {giver && (
        <p className="quest-giver">
          <Person name={giver.name} portrait={giver.portrait} small />
          <span>
            <strong>{giver.name}</strong> {place && <span className="hint inline-block">{place}</span>}
          </span>
          <TextLink href={`/features/npcs?npc=${encodeURIComponent(giver.id)}`}>Talk</TextLink>
        </p>
      )}
      {faction && <p className="small hint">For {faction.name}</p>}
    </>
  )
}

interface QuestStepProps {
  table: CampaignTable
  objective: QuestObjective
  /**
   * Undefined is allowed explicitly because the sheet passes on the result of an optional call,
   * which is undefined when it has no `isNew`.
   */
  isNew?: boolean | undefined
}

/** One objective as a player reads it. */
export function QuestStep({ table, objective, isNew = false }: QuestStepProps) {
  const { state, text, optional, locationId } = objective
  const place = placeLabel(table, locationId)
  // `settledLabel` would word an open objective as "Open", so it is asked only once there is an
  // outcome to tell.
  const settled = state === 'open' ? '' : settledLabel(table, objective)
  // The mark is hidden from assistive technology, so the state is also put into words before the
  // text. The small line appears if at least one of its parts exists: an optional objective done
  // in Session 4 reads "Optional · Done · Session 4".
  return (
    <li>
      <QuestMark state={state} />
      <div>
        <p className="whitespace-pre-line">
          {state !== 'open' && <span className="read-aloud">{state === 'done' ? 'Done: ' : 'Failed: '}</span>}
          {text}
        </p>
        {(isNew || optional || settled || place) && (
          <p className="small hint">
            {isNew && <Badge tone="strong">New</Badge>}{' '}
            {[optional && 'Optional', settled, place].filter(Boolean).join(' · ')}
          </p>
        )}
      </div>
    </li>
  )
}

function QuestRenownList({ table, quest, purseIds }: Pick<QuestSheetProps, 'table' | 'quest' | 'purseIds'>) {
  // A quest without the list is treated like one with an empty list, and the whole part is left
  // out.
  const { renownRewards = [], renownAppliedAt } = quest
  if (renownRewards.length === 0) return null
  // The position serves as the key, so two identical rewards still get different keys. The closing
  // line tests for undefined, so any recorded time, even 0, counts as applied.
  return (
    <section aria-label="Renown">
      <PartHead>Renown</PartHead>
      <ul>
        {renownRewards.map((reward, place) => (
          <li key={place}>{renownRewardText(table, reward, purseIds)}</li>
        ))}
      </ul>
      <p className="small hint">
        {renownAppliedAt === undefined
          ? 'Applied when the quest is completed.'
          : 'Applied when the quest was completed.'}
      </p>
    </section>
  )
}

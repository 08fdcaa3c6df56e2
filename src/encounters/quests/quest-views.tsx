/*
 * Holds the pieces that the quest screens share: the path to a quest, headings and marks, a row
 * for the list and the chronicle. They draw from their props, apart from `QuestRow`, which also
 * reads the seat to decide how much to say about the audience. `momentLabel` words times for both
 * settled objectives and chronicle entries, so a session is named alike in both.
 */
import { Check, ChevronRight, Pin, X } from 'lucide-react'
import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ObjectiveState, Quest, QuestLogEntry, QuestObjective } from '#model/records/quests/quest.ts'
import { placeLabel, questAudienceLabel } from '#model/rules/quests/quest-labels.ts'
import { nextOpenObjective } from '#model/rules/quests/quest-lists.ts'
import { formatDay } from '#platform/format-moment.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import './quests.css'

export interface QuestLogProps {
  table: CampaignTable
  questId: string | undefined
  /** Opens a quest, or the list. `saved`: nothing is lost by it, so nothing is asked. */
  open: (questId?: string, saved?: boolean) => void
}

export function questLogPath(questId?: string): string {
  // The id is encoded, so `a&b` becomes `a%26b` and stays one value. An empty id leads to the
  // list, as a missing one does.
  return questId ? `/features/quests?quest=${encodeURIComponent(questId)}` : '/features/quests'
}

/**
 * The Record type demands a label for every state, so a state added to `ObjectiveState` won't
 * compile until it is named here.
 */
export const objectiveStateLabels: Record<ObjectiveState, string> = { done: 'Done', failed: 'Failed', open: 'Open' }

/** The name of a part of a quest, over a line. */
export function PartHead({ children, aside }: { children: ReactNode; aside?: ReactNode }) {
  return (
    <div className="quest-part">
      <h3 className="caps">{children}</h3>
      {aside}
    </div>
  )
}

/**
 * An open objective gets the empty mark, with no icon. As the mark is hidden from assistive
 * technology, whoever uses it has to give the state in words as well, as `QuestStep` does.
 */
export function QuestMark({ state, hidden = false }: Pick<QuestObjective, 'state' | 'hidden'>) {
  return (
    <span aria-hidden className={clsx('quest-mark', `is-${state}`, hidden && 'is-hidden')}>
      {state === 'done' && <Check className="ico" />}
      {state === 'failed' && <X className="ico" />}
    </span>
  )
}

interface QuestRowProps {
  quest: Quest
  table: CampaignTable
  selected?: boolean
  onOpen: () => void
  updated?: boolean
  followed?: boolean
}

export function QuestRow({ quest, table, selected = false, onOpen, updated, followed }: QuestRowProps) {
  const seat = useSeat()
  const next = nextOpenObjective(quest)
  // The place of the next open objective comes first. If there is no such objective, or it has no
  // place, the quest's first location stands in.
  const place = placeLabel(table, next?.locationId ?? quest.locationIds[0])
  // A DM is told the audience of each quest, a player only when it was revealed to chosen
  // characters. For a party quest the player's row shows just the place.
  const isTold = seat.role === 'dm' || quest.audience.kind === 'characters'
  const about = [isTold && questAudienceLabel(table, quest, seat), place].filter(Boolean).join(' · ')
  // `aria-current` becomes undefined when the row isn't selected, which leaves the attribute out;
  // a plain false would be written out as "false".
  return (
    <li>
      <button
        type="button"
        className={clsx('quest-row', selected && 'is-chosen')}
        aria-current={selected || undefined}
        data-record={quest.id}
        onClick={onOpen}
      >
        <FantasyIcon ui="scroll" size={28} className="fantasy-icon--plain quest-scroll" />
        <span className="quest-text">
          <span className="name">{quest.title}</span>
          {next && <span className="small">{next.text}</span>}
        </span>
        <span className="quest-tags">
          {quest.main && <Badge tone="role">Main</Badge>}
          {updated && <Badge tone="strong">Updated</Badge>}
          {followed && <FollowingBadge />}
          {about && <span className="hint">{about}</span>}
        </span>
        <ChevronRight className="ico quest-more" aria-hidden />
      </button>
    </li>
  )
}

export function FollowingBadge() {
  return (
    <Badge>
      <Pin className="ico" aria-hidden />
      Following
    </Badge>
  )
}

/** When something was, in the terms of the campaign where they are known: "Session 4 · day 12". */
function momentLabel(
  { journal }: Pick<CampaignTable, 'journal'>,
  { sessionId, day, at }: Partial<Pick<QuestLogEntry, 'sessionId' | 'day' | 'at'>>,
): string {
  // A session id that is no longer in the journal gives no name and is treated as if no session
  // were known.
  const session = sessionId === undefined ? undefined : findById(journal.sessions, sessionId)
  const parts = [session?.name, day === undefined ? undefined : `day ${day}`].filter(Boolean)
  // The calendar date is a last resort, used only when neither a session name nor a campaign day
  // is known. Day 0 still counts as known, because the test is against undefined. With nothing
  // known at all the result is an empty string.
  if (parts.length > 0 || at === undefined) return parts.join(' · ')
  return formatDay(at)
}

/** What came of an objective, and in which session. */
export function settledLabel(table: CampaignTable, { state, sessionId }: QuestObjective): string {
  // No `at` is passed, so an unknown session yields an empty string rather than a date. The filter
  // then removes it, leaving "Done" and not "Done · ".
  return [objectiveStateLabels[state], momentLabel(table, { sessionId })].filter(Boolean).join(' · ')
}

/** What happened, the latest first. */
export function QuestChronicle({ quest, table, dm = false }: { quest: Quest; table: CampaignTable; dm?: boolean }) {
  if (quest.log.length === 0) return <p className="hint">Nothing written yet.</p>
  // `toReversed` works on a copy, so the quest's own log keeps its order; reversing in place would
  // alter the record. Latest first holds as long as entries are stored oldest first. `dm` adds
  // only the wording about sharing and filters nothing: unshared entries in the log are drawn
  // either way, with their own class.
  return (
    <ol className="quest-chronicle">
      {quest.log.toReversed().map((entry) => (
        <li key={entry.id} className={entry.shared ? undefined : 'is-dm-only'}>
          <p className="small hint first-letter:uppercase">
            {momentLabel(table, entry)}
            {dm && (entry.shared ? ' · shared with players' : ' · DM only')}
          </p>
          <p className="whitespace-pre-line">{entry.text}</p>
        </li>
      ))}
    </ol>
  )
}

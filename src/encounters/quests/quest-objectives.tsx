/*
 * Edits a quest's objectives inside the quest draft and marks the stored ones done, failed, open
 * or revealed. Edits travel up through `change` as whole new lists and wait there until the quest
 * is saved. Marks bypass the draft: they run at once as commands against the stored quest and its
 * revision, so they are offered only while nothing is unsaved. Each row therefore gets both its
 * draft objective and, once saved, the stored one with the same id.
 */
import { EyeOff, Plus } from 'lucide-react'
import { clsx } from 'clsx'
import { randomId } from '#contract/cryptography.ts'
import { pastedLines } from '#shell/pasted-lines.ts'
import { useQuestCommand } from '#shell/use-quest-command.ts'
import { derivedId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { mostObjectives, type Quest, type QuestBody, type QuestObjective } from '#model/records/quests/quest.ts'
import { isQuestShared, nextOpenObjective } from '#model/rules/quests/quest-lists.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button, type ButtonVariant } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { TextArea } from '#ui/controls/text-area.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { PinSelect, PlaceSelect } from './quest-choices.tsx'
import { PartHead, QuestMark, settledLabel } from './quest-views.tsx'

interface QuestObjectivesProps {
  table: CampaignTable
  quest: Quest | undefined
  draft: QuestBody
  isDirty: boolean
  change: (part: Partial<QuestBody>) => void
}

/**
 * Limits typing through `maxLength`, and is also handed to `pastedLines` for lists that become
 * rows.
 */
const longestText = 200

type DraftObjective = QuestBody['objectives'][number]

/** What has to be done: written like the rest of the quest, and marked in play. */
export function QuestObjectives({ table, quest, draft, isDirty, change }: QuestObjectivesProps) {
  // `areas` is needed for removal: areas pointing at a removed objective by `objectiveId` are
  // dropped in the same change, so none is left naming a missing objective.
  const { objectives, areas } = draft
  // Gives undefined for a new quest and for an objective added since the last save; such a row has
  // no state and can't be marked.
  const storedOf = (id: string) => quest && findById(quest.objectives, id)
  const isStored = objectives.some(({ id }) => storedOf(id))
  const isFull = objectives.length >= mostObjectives
  // The id is made up front because rows are keyed and matched to their stored objective by it.
  const add = () => change({ objectives: [...objectives, { id: randomId(), text: '' }] })
  return (
    <section aria-label="Objectives">
      <PartHead
        aside={
          <LinkButton disabled={isFull} onClick={intoNewRow(add)}>
            <Plus className="ico" aria-hidden />
            Add objective
          </LinkButton>
        }
      >
        Objectives
      </PartHead>
      {objectives.length === 0 && <p className="hint py-2">No objectives yet.</p>}
      {isDirty && isStored && <p className="small hint py-2">Save your edits to mark objectives done or failed.</p>}
      <ul>
        {objectives.map((objective, index) => (
          <QuestObjectiveEditRow
            key={objective.id}
            table={table}
            number={index + 1}
            objective={objective}
            quest={quest}
            stored={storedOf(objective.id)}
            isDirty={isDirty}
            onPaste={(lines) => {
              // The first line goes into the row that was pasted into, which keeps its id and
              // flags; the others become new objectives right after it. Three lines pasted into
              // the second of three rows make five: the old first, the three lines, the old third.
              const [first = '', ...next] = lines
              const added = next.map((text) => ({ id: randomId(), text }))
              change({ objectives: objectives.toSpliced(index, 1, { ...objective, text: first }, ...added) })
            }}
            room={mostObjectives - objectives.length}
            onNext={!isFull && index === objectives.length - 1 && objective.text.trim() ? add : undefined}
            onChange={(part) =>
              change({ objectives: objectives.map((other) => (other === objective ? changed(other, part) : other)) })
            }
            onRemove={() =>
              change({
                objectives: objectives.filter((other) => other !== objective),
                areas: areas.filter(({ objectiveId }) => objectiveId !== objective.id),
              })
            }
          />
        ))}
      </ul>
    </section>
  )
}

/** Fields that were emptied, and flags that aren't set, are left out. */
function changed(objective: DraftObjective, part: Partial<DraftObjective>): DraftObjective {
  // Setting `hidden` to false on `{ id, text, hidden: true }` gives `{ id, text }`, without a
  // `hidden: false`. Only undefined and false are dropped, so a text emptied to '' stays.
  const fields = Object.entries({ ...objective, ...part }).filter(([, value]) => value !== undefined && value !== false)
  return Object.fromEntries(fields) as DraftObjective
}

interface RowProps {
  table: CampaignTable
  number: number
  objective: DraftObjective
  quest: Quest | undefined
  /**
   * Undefined until the objective has been saved; state and marking come from here, text and flags
   * from the draft.
   */
  stored: QuestObjective | undefined
  isDirty: boolean
  /** Puts a list in the place of this one. */
  onPaste: (lines: readonly string[]) => void
  /** How many more the quest takes. */
  room: number
  /** Begins the next one, where this is the last. */
  onNext: (() => void) | undefined
  onChange: (part: Partial<DraftObjective>) => void
  onRemove: () => void
}

/**
 * One objective as a row: its text, its marks, and the choices for hiding, place and map pin. It
 * holds no state of its own, and each edit goes out through `onChange` as just the changed part.
 */
function QuestObjectiveEditRow(props: RowProps) {
  const { table, number, objective, quest, stored, isDirty, onPaste, room, onNext, onChange, onRemove } = props
  const { field } = inputsFor(objective, onChange)
  const { state = 'open' } = stored ?? {}
  // An objective the players can already see offers no Remove button. The stored `hidden` decides,
  // not the draft's, so ticking Hidden without saving doesn't bring the button back.
  const isKnown = quest && isQuestShared(quest) && stored && !stored.hidden
  return (
    <li className={clsx('objective', state !== 'open' && 'is-settled')}>
      <QuestMark state={state} hidden={objective.hidden} />
      <div className="objective-text">
        {/* One line of text, on as many as it takes to read it at the table. */}
        <TextArea
          className="input--blank"
          aria-label={`Objective ${number}`}
          placeholder="What has to be done"
          grows
          rows={1}
          maxLength={longestText}
          value={objective.text}
          onPaste={(event) => {
            const lines = pastedLines(event, longestText)
            // The row pasted into is reused, so its line takes no room: with room for 2 more, 3
            // lines fit and 4 don't. A list that is too long, or text that isn't taken as a list,
            // is left to the browser's ordinary paste, and `mend` turns its line breaks into
            // spaces.
            if (!lines || lines.length > room + 1) return
            // Without this the browser would also put the raw text into the box.
            event.preventDefault()
            onPaste(lines)
          }}
          mend={(text) => text.replaceAll('\n', ' ')}
          onChange={(text) => onChange({ text })}
          onKeyDown={(event) => {
            // Enter is always swallowed, as an objective is one line. It begins a new row only
            // when `onNext` is given: on the last row, once it has text and the quest isn't full.
            if (event.key !== 'Enter') return
            event.preventDefault()
            if (onNext) intoNewRow(onNext)(event)
          }}
        />
        {stored && state !== 'open' && <span className="small hint">{settledLabel(table, stored)}</span>}
        {objective.hidden && (
          <Badge>
            <EyeOff className="ico" aria-hidden />
            Hidden from players
          </Badge>
        )}
      </div>
      {quest && stored && !isDirty && <QuestObjectiveActions quest={quest} objective={stored} />}
      <div className="objective-more">
        <CheckboxRow
          label={
            <>
              Hidden<span className="phone:read-aloud"> from players</span>
            </>
          }
          checked={objective.hidden ?? false}
          onChange={(hidden) => onChange({ hidden })}
        />
        <CheckboxRow
          label="Optional"
          checked={objective.optional ?? false}
          onChange={(optional) => onChange({ optional })}
        />
        <PlaceSelect table={table} aria-label={`Place for objective ${number}`} {...field('locationId')} />
        <PinSelect
          table={table}
          label={<span className="read-aloud">Map pin for objective {number}</span>}
          {...field('marker')}
        />
        {!isKnown && (
          <Button variant="remove" onClick={onRemove}>
            Remove<span className="read-aloud"> objective {number}</span>
          </Button>
        )}
      </div>
    </li>
  )
}

/**
 * For each action, the button's text and then the message passed along with the command.
 */
const actions = {
  done: ['Mark done', 'Objective done.'],
  failed: ['Mark failed', 'Objective failed.'],
  open: ['Reopen', 'Objective reopened.'],
  reveal: ['Reveal', 'Objective revealed to the players who know this quest.'],
} as const

type Action = keyof typeof actions

/**
 * The buttons that change a stored objective in play. They share one `busy` flag, so while a
 * command runs the whole row of buttons is disabled.
 */
function QuestObjectiveActions({ quest, objective }: { quest: Quest; objective: QuestObjective }) {
  const { busy, run } = useQuestCommand()
  // The revision goes into both the command and the parts its id is derived from. Pressing a
  // button twice at one revision passes the same parts to `derivedId`; after the revision changes,
  // they differ.
  const { id: questId, revision } = quest
  const { id: objectiveId, state, hidden } = objective
  // The present state isn't offered: an open objective gets Mark done and Mark failed, a done one
  // Mark failed and Reopen.
  const offered = (['done', 'failed', 'open'] as Action[]).filter((action) => action !== state)
  // Revealing is offered only where the quest itself is shared; in a draft, nobody would be there
  // to see it.
  if (hidden && isQuestShared(quest)) offered.push('reveal')
  // Compared by identity, so `objective` has to be the object out of `quest.objectives`, not a
  // copy or the draft's version.
  const isNext = quest.status === 'active' && nextOpenObjective(quest) === objective
  // Only Mark done stands out, and most strongly on the next open objective of an active quest;
  // the rest are `ghost`.
  const lookOf = (action: Action): ButtonVariant => (action !== 'done' ? 'ghost' : isNext ? 'primary' : 'secondary')
  return (
    <div className="objective-acts">
      {offered.map((action) => (
        <Button
          key={action}
          variant={lookOf(action)}
          disabled={busy}
          onClick={() =>
            void run(
              {
                id: derivedId(questId, `:${objectiveId}:${action}:${revision}`),
                kind: 'quest-objective',
                questId,
                revision,
                objectiveId,
                action,
              },
              actions[action][1],
            )
          }
        >
          {actions[action][0]}
        </Button>
      ))}
    </div>
  )
}

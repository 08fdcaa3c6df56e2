/*
 * Shows the training time that has built up, once for each NPC and category and once for each
 * topic, and lets the DM start a count again with a note. Both lists work their counters out of
 * the same downtime activities when they render, so nothing here keeps a total of its own. Rows
 * from either list go through the same time display and the same reset form. A reset goes out as a
 * command that names the requests behind the counter, and the note stays in a text draft until
 * then.
 */
import { groupBy } from '#model/base/group-by.ts'
import { countOf } from '#model/base/text.ts'
import type { DowntimeActivities } from '#model/records/finance/downtime-activities.ts'
import {
  type TrainingCounter,
  trainingCounters,
  trainingCountersByCategory,
  trainingTopicKey,
} from '#model/rules/training/training-counters.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { PagedList } from '#ui/lists/paged-list.tsx'
import { formatHours, trainingCategoryLabels, trainingDaysText } from './words.ts'

/**
 * Both lists take the same three values. Here `dm` decides what is offered and which lists start
 * open, while `locked` reaches only the reset form and leaves the totals readable.
 */
interface CountersProps {
  activities: DowntimeActivities
  dm: boolean
  locked: boolean
}

/**
 * The paged list gets rows with an `id` of their own, so the record's id is lifted to the top. The
 * spread makes a new object and leaves the counter as it was, and the result can still be passed
 * on wherever a `TrainingCounter` is wanted.
 */
const withId = (counter: TrainingCounter) => ({ ...counter, id: counter.record.id })

/** What each NPC has learned of a category, from whomever. */
export function CategoryTotals({ activities, dm, locked }: CountersProps) {
  // A player without totals reads that in the hint of the section. The DM gets the same words
  // inside it as well, because the section starts open for the DM.
  const totals = trainingCountersByCategory(activities).map(withId)
  return (
    <FoldSection
      title={dm ? 'NPC training totals by category' : 'My contributions by NPC and category'}
      hint={totals.length === 0 && 'No totals yet.'}
      defaultOpen={dm}
      reveal={totals.length > 0}
    >
      {!dm && (
        <p className="small hint">
          These totals include your visible contributions only. The DM can review the complete NPC totals.
        </p>
      )}
      {dm && totals.length === 0 && <p className="hint">No totals yet.</p>}
      <PagedList label="Totals by category" className="training-list" items={totals}>
        {(counter) => (
          <div className="training-counter">
            <h3 className="name">
              {counter.record.npcName} · {trainingCategoryLabels[counter.record.category]}
            </h3>
            <CountedTime counter={counter} />
            {dm && <TrainingResetForm counter={counter} locked={locked} ofCategory />}
          </div>
        )}
      </PagedList>
    </FoldSection>
  )
}

/** Each topic that somebody trains with an NPC, with the rewards that the DM gave for it. */
export function ProgressCounters({ activities, dm, locked }: CountersProps) {
  const counters = trainingCounters(activities).map(withId)
  // Rewards are looked up by the key that grouped them, so both sides must go through
  // `trainingTopicKey`. A counter without a reward finds no group, and the optional call then
  // renders nothing.
  const rewards = groupBy(activities.resets, trainingTopicKey)
  return (
    <FoldSection
      title="Training progress counters"
      hint={counters.length === 0 && 'No approved training yet.'}
      defaultOpen={dm}
      reveal={counters.length > 0}
    >
      {counters.length === 0 && <p className="hint">No approved training yet.</p>}
      <PagedList label="Training progress counters" className="training-list" items={counters}>
        {(counter) => {
          // With a `lessonOrderId` the roles turn round: `trainerName` is then the one who learns
          // and `npcName` the paid teacher. The heading therefore changes its wording and not just
          // its label.
          const { trainerName, npcName, category, topic, lessonOrderId } = counter.record
          return (
            <div className="training-counter">
              <h3 className="name">
                {lessonOrderId ? (
                  `${trainerName} learning from ${npcName} (paid lessons)`
                ) : (
                  <>
                    {trainerName} <span className="arrow">→</span> {npcName}
                  </>
                )}
              </h3>
              <p className="small hint">
                {trainingCategoryLabels[category]} · {topic}
              </p>
              <CountedTime counter={counter} />
              {dm && <TrainingResetForm counter={counter} locked={locked} />}
              {rewards.get(trainingTopicKey(counter.record))?.map(({ id, note }) => (
                <p key={id} className="small wrap-anywhere whitespace-pre-line">
                  DM milestone / reset: {note}
                </p>
              ))}
            </div>
          )
        }}
      </PagedList>
    </FoldSection>
  )
}

function CountedTime({ counter }: { counter: TrainingCounter }) {
  // Days arrive already counted and are not worked out from the minutes here. Periods can have
  // different training days: 8 hours are one day at 8 hours a day, but two thirds of a day at 12,
  // so a sum of minutes alone cannot give the days.
  const { currentMinutes, currentDays, lifetimeMinutes, lifetimeDays } = counter
  return (
    <div className="training-counted">
      <p>
        <span className="small hint">Since reset: </span>
        <strong className="figure">{countOf(formatHours(currentMinutes), 'hour')}</strong> ·{' '}
        {trainingDaysText(currentDays)}
      </p>
      <p className="small hint">
        Lifetime: {countOf(formatHours(lifetimeMinutes), 'hour')} · {trainingDaysText(lifetimeDays)}
      </p>
    </div>
  )
}

/**
 * With `ofCategory` the reset covers the NPC's whole category, whoever trained it. Without it, the
 * reset covers one trainer and one topic.
 */
interface TrainingResetFormProps {
  counter: TrainingCounter
  locked: boolean
  ofCategory?: boolean
}

/** The DM rewards training, and counts anew. */
function TrainingResetForm({ counter, locked, ofCategory = false }: TrainingResetFormProps) {
  const { record, requestIds } = counter
  const { trainerId, npcId, category, topic } = record
  // This last part keeps the drafts of different counters apart. A category reset ends in
  // `category`, and a topic reset in something like `ana/Parrying`, so a note begun for one does
  // not turn up in the other.
  const of = ofCategory ? 'category' : `${trainerId}/${topic}`
  const edit = useTextDraft({ form: `training-reset/${npcId}/${category}/${of}`, subject: 'training reward' })
  const { text: note } = edit
  // Nothing can be sent while the counter has no requests behind it, or while the note is blank or
  // only spaces. `before` carries the request ids that this counter was built from, so the command
  // says exactly which training the DM had in view. The category command leaves out trainer and
  // topic, since it is not bound to either.
  return (
    <FoldSection title={ofCategory ? 'DM category milestone & reset' : 'DM milestone & reset'}>
      <WorldActionForm
        label={ofCategory ? 'Reset NPC category counter' : 'Reset training counter'}
        variant="secondary"
        edit={edit}
        submitDisabled={locked || requestIds.length === 0 || !note.trim()}
        submit={() =>
          ofCategory
            ? { kind: 'downtime-training-reset-category', npcId, category, before: requestIds, note }
            : { kind: 'downtime-training-reset', trainerId, npcId, category, topic, before: requestIds, note }
        }
      >
        <LongTextField
          label="Manual milestone / reward note"
          hint="Reset only the progress counter. Lifetime time and history stay saved; no hours are refunded. Apply any reward or sheet changes manually. Players read the note."
          required
          rows={2}
          maxLength={4000}
          value={note}
          onChange={edit.write}
        />
      </WorldActionForm>
    </FoldSection>
  )
}

/*
 * Lists the paid lessons a seat may see and, where one is active and a downtime window exists,
 * offers a form to log a session. PaidLessonsLog picks the orders and hands the form a first
 * lesson and a newest window as fallbacks; SessionForm works out minutes and fee on each render
 * and sends a downtime-training command tied to the order. The fee shown is a forecast, as the
 * charge comes with the DM's approval. Each listed order is drawn by LessonsCard.
 */
import { useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type DowntimeWindow, parseDowntimeActivities } from '#model/records/finance/downtime-activities.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { lessonCategoryLabels } from '#model/rules/services/service-labels.ts'
import { lessonFeeCopper } from '#model/rules/services/service-offers.ts'
import { isLessonsOrder, type LessonsOrder } from '#model/rules/training/lesson-sessions.ts'
import { lessonProgress } from '#model/rules/training/training-counters.ts'
import { remainingTrainingMinutes } from '#model/rules/training/training-hours.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { PagedList } from '#ui/lists/paged-list.tsx'
import { GreatWorth } from '#ui/money/worth.tsx'
import { HoursForm } from './hours-form.tsx'
import { LessonsCard } from './lessons-card.tsx'
import { formatHours, formatHundredths, hoursRange, trainingDaysText, windowOptions } from './words.ts'

interface PaidLessonsLogProps {
  table: CampaignTable
  locked: boolean
  /**
   * Not optional, though it may be undefined: a caller has to pass it on explicitly.
   */
  initialLessonId: string | undefined
}

/** The lessons that a seat takes or pays for; the DM's are all of them. */
function visibleLessonOrders({ journal }: CampaignTable, purseIds: readonly string[], dm: boolean): LessonsOrder[] {
  // The order of the filters matters. isLessonsOrder narrows the type first, and only then can the
  // second filter read terms.lessons.
  return readServices(journal.services)
    .orders.filter(isLessonsOrder)
    .filter(({ purseId, terms }) => dm || purseIds.includes(purseId) || purseIds.includes(terms.lessons.pupilId))
}

/** Lessons with a paid teacher: each session is logged here, and charged when the DM approves it. */
export function PaidLessonsLog({ table, locked, initialLessonId }: PaidLessonsLogProps) {
  const { role, purseIds } = useSeat()
  const dm = role === 'dm'
  const { windows } = parseDowntimeActivities(table.journal.downtimeActivities)
  const orders = visibleLessonOrders(table, purseIds, dm)
  // Narrower than the visible orders: a seat that merely pays sees the lessons but cannot log
  // them, since the hours come from the pupil. The DM may log for any pupil.
  const active = orders.filter(
    ({ status, terms }) => status === 'active' && (dm || purseIds.includes(terms.lessons.pupilId)),
  )
  // Orders that are no longer active count here too, so the section stays for their history after
  // the last lessons have ended.
  if (orders.length === 0) return null
  const [first] = active
  // The last window in the list. The form needs both this and a first lesson; if either is absent,
  // a hint says which one.
  const newest = windows.at(-1)
  return (
    <FoldSection
      title="Learn from a paid teacher"
      hint="Paid lessons: log a session, charged once when the DM approves it"
      anchorId="paid-lessons"
      look={dm ? 'plain' : 'section'}
      // What a link chose a lesson for.
      defaultOpen={!dm || initialLessonId !== undefined}
    >
      {first && newest ? (
        <SessionForm {...{ table, locked, initialLessonId, active, first, newest, dm }} />
      ) : (
        <p className="hint">
          {first
            ? 'The DM needs to approve campaign downtime before you can log a session.'
            : 'No open lessons to log.'}
        </p>
      )}
      <PagedList label="Lessons" className="training-list" items={orders.toReversed()}>
        {(order) => <LessonsCard order={order} table={table} />}
      </PagedList>
    </FoldSection>
  )
}

/**
 * The form relies on first being one of active and on newest being one of the table's windows,
 * because both stand in when a lookup by id finds nothing.
 */
interface SessionFormProps extends PaidLessonsLogProps {
  active: readonly LessonsOrder[]
  first: LessonsOrder
  newest: DowntimeWindow
  dm: boolean
}

function SessionForm({ table, locked, initialLessonId = '', active, first, newest, dm }: SessionFormProps) {
  const activities = parseDowntimeActivities(table.journal.downtimeActivities)
  // The lesson from a link is only the starting value; after that the select decides.
  const [lessonId, setLessonId] = useState(initialLessonId)
  const [windowId, setWindowId] = useState('')
  // Starts at one training day by the current settings. Choosing another period leaves the hours
  // as they are, even where that period converts them differently.
  const [hours, setHours] = useState(activities.settings.trainingHoursPerDay)
  const edit = useTextDraft({ form: 'lesson', subject: 'lesson' })
  const { text: practised } = edit
  // Looked up on every render, so a lesson that stops being active while the form is open gives
  // way to the first one. The window on the next line is found in the same way.
  const order = findById(active, lessonId) ?? first
  const window = findById(activities.windows, windowId) ?? newest
  const { lessons, npcId, npcName } = order.terms
  const { pupilId, category, topic, dayCopper } = lessons
  // Taken from the window and not from the current settings, because a period keeps the conversion
  // it was approved with. Both the fee and the day count use it.
  const { trainingHoursPerDay } = window.settings
  // The command, the fee and the budget all count in minutes. At an 8-hour training day, 4 hours
  // are 240 minutes, and the hint under the fields works out 240 / 480 = 0.5 day.
  const minutes = hours * 60
  // A refusal from lessonFeeCopper comes back from attempt as a string, which is shown as the
  // error and disables the button while the fee falls to 0. Zero minutes cost 0 without asking
  // lessonFeeCopper.
  const priced = attempt(() => ({ copper: minutes && lessonFeeCopper(minutes, dayCopper, trainingHoursPerDay) }))
  const fee = typeof priced === 'string' ? 0 : priced.copper
  const pupil = findById(table.purses, pupilId)
  // Belongs to the chosen window, so it changes with the period. The teacher's row gives no
  // number, only that the hours are checked at review.
  const free = formatHours(remainingTrainingMinutes(activities, window.id, pupilId, true))
  // Lessons share the command of NPC training: the pupil's id goes in as trainerId and the
  // teacher's as npcId. The lessonOrderId is what ties the request to its order, and LessonsCard
  // finds waiting sessions by it.
  return (
    <HoursForm
      label={`Send for review · ${formatHours(minutes)} h · ${formatCopper(fee)} on approval`}
      edit={edit}
      disabled={locked || typeof priced === 'string'}
      onDone={edit.settle}
      submit={() => ({
        kind: 'downtime-training',
        windowId: window.id,
        trainerId: pupilId,
        npcId,
        category,
        topic,
        minutes,
        description: practised,
        className: '',
        lessonOrderId: order.id,
      })}
      sum={
        <>
          <dl aria-label="Hours for both people" className="lines">
            <FactRow label={`${pupil?.name ?? 'Pupil'}, this period`} className="figure">
              {pupil ? `${free} h free` : '—'}
            </FactRow>
            <FactRow label={npcName || 'Teacher'} className="small hint">
              Checked when the DM reviews
            </FactRow>
            <div className="training-fee">
              <dt>Fee for this session</dt>
              <dd>
                <GreatWorth copper={fee} className="great--mid" />
              </dd>
            </div>
          </dl>
          {typeof priced === 'string' && <p className="error">{priced}</p>}
        </>
      }
    >
      <div className="training-pair">
        <SelectField
          label="Lessons"
          aria-label="Lessons"
          options={active.map((each) => ({ value: each.id, label: lessonsLabel(table, each, dm) }))}
          value={order.id}
          onChange={setLessonId}
        />
        <SelectField
          label="Downtime period"
          aria-label="Paid lesson downtime period"
          options={windowOptions(activities.windows)}
          value={window.id}
          onChange={setWindowId}
        />
        <NumberField label="Hours" aria-label="Lesson hours" {...hoursRange} value={hours} onChange={setHours} />
      </div>
      <LongTextField
        label="What you practised (optional)"
        aria-label="What you practised"
        rows={2}
        maxLength={4000}
        value={practised}
        onChange={edit.write}
      />
      <p className="small hint">
        Category {lessonCategoryLabels[category]} and subject {topic} come from the lessons and count toward the
        training totals. {countOf(formatHours(minutes), 'hour')} ={' '}
        {trainingDaysText(minutes / (trainingHoursPerDay * 60))} at this period's {trainingHoursPerDay}-hour day. The
        hours are reserved for both of you; nothing is charged until the DM approves. The teacher's own hours stay
        private.
      </p>
    </HoursForm>
  )
}

/**
 * Counts approved days only, so a session that has just been sent does not move the number. The
 * pupil's name is added for the DM, whose list spans the pupils of every seat.
 */
function lessonsLabel(table: CampaignTable, order: LessonsOrder, dm: boolean): string {
  const { lessons, npcName } = order.terms
  const taken = formatHundredths(lessonProgress(table, order).approved)
  return `${lessons.topic} with ${npcName} · ${taken}/${countOf(lessons.maxDays, 'day')}${dm ? ` · ${lessons.pupilName}` : ''}`
}

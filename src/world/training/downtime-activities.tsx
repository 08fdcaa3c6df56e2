/*
 * Draws the section where approved downtime hours are shown and spent, laid out differently for
 * the DM and for players. The journal is parsed into settings, windows and requests, and the
 * chosen window feeds both the free hours and the training form. The larger pieces are built first
 * as values and placed afterwards: a DM gets the form in a dialog and the requests split into
 * waiting and decided, while others get the form in a fold and the requests in one list. Without a
 * window there is no form, and a message stands where the hours would be.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { groupBy } from '#model/base/group-by.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import {
  type DowntimeActivities as DowntimeActivitiesState,
  type DowntimeSettings,
  parseDowntimeActivities,
  type TrainingRequest,
} from '#model/records/finance/downtime-activities.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { trainingCountersByCategory } from '#model/rules/training/training-counters.ts'
import { isResting } from '#model/rules/finance/pending-downtime.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { PagedList } from '#ui/lists/paged-list.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { DowntimeHourSettingsForm } from './downtime-hour-settings-form.tsx'
import { FreeHours } from './free-hours.tsx'
import { PaidLessonsLog } from './paid-lessons-log.tsx'
import { CategoryTotals, ProgressCounters } from './training-counters.tsx'
import { TrainingForm, useTrainingDraft } from './training-form.tsx'
import { TrainingRequestCard } from './training-request-card.tsx'
import { trainingCategoryLabels, trainingDaysText, windowOptions } from './words.ts'
import './training.css'

/**
 * Both only decide where the section starts. The lesson id is passed through to PaidLessonsLog;
 * the NPC id seeds the training draft and opens the form.
 */
interface DowntimeActivitiesProps {
  /** The lessons that a link chose for the next session. */
  initialLessonId?: string | undefined
  /** The NPC who is to be trained, where somebody was met. */
  initialNpcId?: string
}

/** What characters do with the hours that approved days leave them. */
export function DowntimeActivities(props: DowntimeActivitiesProps) {
  const table = useTable()
  // Checking for the table here lets Activities call its hooks unconditionally, with a table that
  // is known to exist.
  return table ? <Activities {...props} table={table} /> : null
}

/**
 * Used as the section's id and as the argument of useAddressed, which have to stay the same
 * string.
 */
const anchor = 'hourly-downtime'

/**
 * The page runs from what blocks or awaits somebody down to history: the banner while a preview is
 * pending, the DM's waiting requests, the hours or their message, then the form, lessons and
 * totals.
 */
function Activities({ table, initialLessonId, initialNpcId }: DowntimeActivitiesProps & { table: CampaignTable }) {
  const seat = useSeat()
  const { role } = seat
  const dm = role === 'dm'
  const activities = parseDowntimeActivities(table.journal.downtimeActivities)
  const { settings, windows, requests } = activities
  // While this is true the banner is shown, and the message about missing downtime is held back so
  // that the two do not appear together.
  const pending = isResting(table, role)
  // The one lock for the section: the request cards, both training forms, the counters and the
  // hour settings all receive it.
  const { locked } = useFinanceReadiness(pending)
  const [chosenId, setChosenId] = useState('')
  // A chosen id that matches no window falls back to the last one in the list. With no windows at
  // all this is undefined, and so are the hours and the training form built from it.
  const window = windows.find(({ id }) => id === chosenId) ?? windows.at(-1)
  // Hours belong to characters, so purses of another kind that the seat may choose are left out.
  const characters = pursesToChoose(table, seat).filter(({ kind }) => kind === 'character')
  const isNamed = initialNpcId !== undefined
  // Read on the first render only: a later change of initialNpcId does not open the DM's dialog.
  // The players' fold gets the same flag through its reveal prop.
  const [isTraining, setTraining] = useState(isNamed)
  // The draft hook runs here and not inside the form, so closing the dialog does not unmount the
  // component that holds the draft.
  const edit = useTrainingDraft(initialNpcId)
  useAddressed(anchor)
  // Any status other than pending counts as decided, so each request lands in exactly one of the
  // two lists. Both are reversed to put the last stored request first; toReversed copies, which
  // leaves the parsed array in its own order.
  const waiting = requests.filter(({ status }) => status === 'pending').toReversed()
  const decided = requests.filter(({ status }) => status !== 'pending').toReversed()
  // A function and not an element, because the DM's view needs it for two separate lists and the
  // players' view for all requests together.
  const list = (shown: readonly TrainingRequest[]) => (
    <PagedList label="NPC training requests" className="training-list" items={shown}>
      {(request) => <TrainingRequestCard request={request} dm={dm} locked={locked} />}
    </PagedList>
  )
  // Stays undefined without a window, which is what makes the ?? in the markup fall through to the
  // message.
  const hours = window && (
    <>
      <div className="field max-w-120">
        <span className="label">Approved downtime period</span>
        <SearchSelect
          label="Approved downtime period"
          value={window.id}
          options={windowOptions(windows)}
          onChange={setChosenId}
        />
      </div>
      <FreeHours activities={activities} window={window} characters={characters} />
    </>
  )
  // One element serves both layouts. Only the DM's copy gets onSent, which closes the dialog after
  // sending; the players' fold has no dialog to close.
  const training = window && (
    <TrainingForm {...{ table, window, characters, locked, edit }} {...(dm && { onSent: () => setTraining(false) })} />
  )
  // Built without asking for a window, so paid lessons and their history appear even before any
  // downtime is approved.
  const lessons = <PaidLessonsLog table={table} locked={locked} initialLessonId={initialLessonId} />
  return (
    <section id={anchor} aria-label="Hourly downtime activities" className="training">
      <header>
        <div className="section-head">
          <h2 className="heading">Hourly downtime & NPC training</h2>
          {dm && training && (
            <Button variant="secondary" aria-haspopup="dialog" onClick={() => setTraining(true)}>
              <Plus className="ico" aria-hidden />
              Train an NPC
            </Button>
          )}
        </div>
        <p className="small hint">
          Split approved hours across activities. Ship travel uses no personal downtime hours.
        </p>
        {!dm && (
          <p className="small hint">
            To learn something yourself, agree on lessons with a trainer under{' '}
            <AppLink href="/features/npcs" className="underline">
              People & NPCs
            </AppLink>
            .
          </p>
        )}
        {!dm && <TimeRules settings={settings} />}
      </header>
      {pending && (
        <p role="status" className="banner">
          The DM must approve or cancel the campaign preview before allocating hours.
        </p>
      )}
      {dm && waiting.length > 0 && list(waiting)}
      {hours ??
        (pending ? null : dm ? (
          <p>The DM needs to approve campaign downtime before hours can be allocated.</p>
        ) : (
          <EmptyState
            title="No free days yet"
            body="The DM needs to approve campaign downtime before hours can be allocated."
          />
        ))}
      {!dm && training && (
        <FoldSection
          title="Train an NPC"
          hint="Allocate hours, describe training, then request DM review"
          defaultOpen
          reveal={isNamed}
        >
          {training}
        </FoldSection>
      )}
      {dm ? (
        <div>
          {lessons}
          {window && (
            <FoldSection look="plain" title="Training totals & progress" hint={totalsText(activities)}>
              <CategoryTotals activities={activities} dm locked={locked} />
              <ProgressCounters activities={activities} dm locked={locked} />
            </FoldSection>
          )}
          {decided.length > 0 && (
            <FoldSection look="plain" title="NPC training requests" hint={`${decided.length} decided`}>
              {list(decided)}
            </FoldSection>
          )}
          <DowntimeHourSettingsForm settings={settings} locked={locked} />
          <FoldSection
            look="plain"
            title="Time rules & training eligibility"
            hint="Who can be trained, and how hours count"
          >
            <TimeRulesText settings={settings} />
          </FoldSection>
        </div>
      ) : (
        <>
          {lessons}
          {window && (
            <>
              <CategoryTotals activities={activities} dm={false} locked={locked} />
              <ProgressCounters activities={activities} dm={false} locked={locked} />
            </>
          )}
          {requests.length > 0 && (
            <FoldSection title="NPC training requests" reveal>
              {list(requests.toReversed())}
            </FoldSection>
          )}
        </>
      )}
      {dm && training && (
        <ThemedDialog open={isTraining} onOpenChange={setTraining} title="Train an NPC">
          {training}
        </ThemedDialog>
      )}
    </section>
  )
}

/** What was trained since the last rewards, in a line. */
function totalsText(activities: DowntimeActivitiesState): string {
  // Counters are grouped by category and their currentDays added up within each group: two
  // counters with 2 and 1.5 days give 3.5, which trainingDaysText then puts into words.
  const days = groupBy(trainingCountersByCategory(activities), ({ record }) => record.category)
  const totals = [...days].map(
    ([category, counters]) =>
      `${trainingCategoryLabels[category]} ${trainingDaysText(counters.reduce((sum, { currentDays }) => sum + currentDays, 0))}`,
  )
  // With no counters the join yields an empty string, which is falsy, so the fallback text is
  // used.
  return totals.join(' · ') || 'No approved training yet'
}

/**
 * The players' wrapper, placed in the header. The DM's view puts the same TimeRulesText in a fold
 * at the end of the section instead.
 */
function TimeRules({ settings }: { settings: DowntimeSettings }) {
  return (
    <Disclosure variant="inline" summary="Time rules & training eligibility">
      <TimeRulesText settings={settings} />
    </Disclosure>
  )
}

/**
 * The numbers shown are the current settings. A window carries settings of its own, so a period
 * approved before a change can convert hours differently from what stands here.
 */
function TimeRulesText({ settings: { hoursPerDay, trainingHoursPerDay } }: { settings: DowntimeSettings }) {
  return (
    <div className="training-rules">
      <p>
        A calendar day is 24 elapsed hours. Each approved downtime day provides {countOf(hoursPerDay, 'usable hour')}{' '}
        per character. One training day is {countOf(trainingHoursPerDay, 'hour')}. Each approved period keeps its
        original budget and conversion.
      </p>
      <p>
        Training records time and your description. The DM applies milestone rewards and character changes manually. A
        counter reset keeps lifetime history and does not refund hours.
      </p>
      <p>
        The NPC must be at an equal or lower character level, and class level when a class is specified. Trainer and NPC
        must be together. Training allocates the same hours to both participants. Missing sheets or unrecognized class
        levels require a DM review note.
      </p>
    </div>
  )
}

import { useState } from 'react'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type DowntimeSettings, parseDowntimeActivities } from '#model/records/finance/downtime-activities.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import { isResting } from '#model/rules/training/training-hours.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { PagedList } from '#ui/lists/paged-list.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { DowntimeHourSettingsForm } from './downtime-hour-settings-form.tsx'
import { FreeHours } from './free-hours.tsx'
import { PaidLessonsLog } from './paid-lessons-log.tsx'
import { CategoryTotals, ProgressCounters } from './training-counters.tsx'
import { TrainingForm } from './training-form.tsx'
import { TrainingRequestCard } from './training-request-card.tsx'
import { windowOptions } from './words.ts'
import './training.css'

interface DowntimeActivitiesProps {
  /** The lessons that a link chose for the next session. */
  initialLessonId?: string | undefined
  /** The NPC who is to be trained, where somebody was met. */
  initialNpcId?: string
}

/** What characters do with the hours that approved days leave them. */
export function DowntimeActivities(props: DowntimeActivitiesProps) {
  const table = useLedgerValue((whole) => whole)
  return table ? <Activities {...props} table={table} /> : null
}

const anchor = 'hourly-downtime'

function Activities({ table, initialLessonId, initialNpcId }: DowntimeActivitiesProps & { table: CampaignTable }) {
  const { role, purseIds } = useSeat()
  const dm = role === 'dm'
  const activities = parseDowntimeActivities(table.journal.downtimeActivities)
  const { settings, windows, requests } = activities
  const pending = isResting(table, role)
  const { locked } = useFinanceReadiness(pending)
  const [chosenId, setChosenId] = useState('')
  const window = windows.find(({ id }) => id === chosenId) ?? windows.at(-1)
  const characters = table.purses.filter(
    ({ id, kind }) => kind === 'character' && (dm || purseIds.includes(id)) && !isExchangeTreasury(table, id),
  )
  useAddressed(anchor)
  return (
    <section id={anchor} aria-label="Hourly downtime activities" className="training">
      <header>
        <h2 className="heading">Hourly downtime & NPC training</h2>
        <p className="small hint">
          Split approved hours across activities. Ship travel uses no personal downtime hours.
        </p>
        <TimeRules settings={settings} />
      </header>
      {pending && (
        <p role="status" className="banner">
          The DM must approve or cancel the campaign preview before allocating hours.
        </p>
      )}
      {dm && <DowntimeHourSettingsForm settings={settings} locked={locked} />}
      {window ? (
        <>
          <div className="field training-window">
            <span className="label">Approved downtime period</span>
            <SearchSelect
              label="Approved downtime period"
              value={window.id}
              options={windowOptions(windows)}
              onChange={setChosenId}
            />
          </div>
          <FreeHours activities={activities} window={window} characters={characters} />
          <FoldSection
            title="Train an NPC"
            hint="Allocate hours, describe training, then request DM review"
            defaultOpen
            reveal={initialNpcId !== undefined}
          >
            <TrainingForm {...{ table, window, characters, locked, initialNpcId }} />
          </FoldSection>
        </>
      ) : (
        <p>The DM needs to approve campaign downtime before hours can be allocated.</p>
      )}
      <PaidLessonsLog table={table} locked={locked} initialLessonId={initialLessonId} />
      {window && (
        <>
          <CategoryTotals activities={activities} dm={dm} locked={locked} />
          <ProgressCounters activities={activities} dm={dm} locked={locked} />
        </>
      )}
      <FoldSection title="NPC training requests" defaultOpen>
        {requests.length === 0 ? (
          <p className="hint">No pending training requests.</p>
        ) : (
          <PagedList label="NPC training requests" className="training-list" items={requests.toReversed()}>
            {(request) => <TrainingRequestCard request={request} dm={dm} locked={locked} />}
          </PagedList>
        )}
      </FoldSection>
      {!dm && (
        <p>
          <AppLink href="/features/journal" className="link">
            Open Journal <span className="arrow">→</span>
          </AppLink>
        </p>
      )}
    </section>
  )
}

function TimeRules({ settings: { hoursPerDay, trainingHoursPerDay } }: { settings: DowntimeSettings }) {
  return (
    <Disclosure variant="inline" summary="Time rules & training eligibility" className="training-rules">
      <p>
        A calendar day is 24 elapsed hours. Each approved downtime day provides {hoursPerDay} usable hours per
        character. One training day is {trainingHoursPerDay} hours. Each approved period keeps its original budget and
        conversion.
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
    </Disclosure>
  )
}

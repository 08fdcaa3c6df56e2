/*
 * Lists, property by property, how prepared days would change building projects and what notices
 * they bring. QuotedEstates pairs each quoted job with its stored one and gathers the properties
 * named by either projects or notices. Project then draws a bar per stage, with percentDone
 * working out how full it is before and after the days. Everything is read from the quote and the
 * table; nothing is changed here.
 */
import { type CSSProperties, Fragment } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import type { PropertyOperationsQuote } from '#model/records/estates/property-operations-quote.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { toldNotices } from '#model/rules/estates/days/told-notices.ts'
import { jobStages } from '#model/rules/estates/job-stages.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'

type QuotedJob = PropertyOperationsQuote['jobs'][number]

interface QuotedEstatesProps {
  table: CampaignTable
  quote: PropertyOperationsQuote
}

/** What goes on at each property over prepared days: how far projects get, what arrives, and what managers answer. */
export function QuotedEstates({ table, quote }: QuotedEstatesProps) {
  // The heading above a property's notices already names it, so that name and a colon are cut from
  // each summary where they occur.
  const notices = toldNotices(quote.notices)
  const { jobs: stored } = readPropertyOperations(table.journal.propertyOperations)
  // A quoted job without a stored one is left out, since there would be no earlier state to
  // compare it with, nor a name or property to show.
  const projects = quote.jobs.flatMap((after) => {
    const before = findById(stored, after.id)
    return before ? { before, after } : []
  })
  // The set keeps each property once, in order of first mention: those with projects come first,
  // then those with notices alone. With neither, the whole section is left out.
  const propertyIds = new Set([...projects.map(({ before }) => before.propertyId), ...notices.map((n) => n.propertyId)])
  if (propertyIds.size === 0) return null
  return (
    <Disclosure variant="inline" summary="Property work, deliveries &amp; manager orders" open>
      {Array.from(propertyIds, (propertyId) => ({
        propertyId,
        name: findById(table.holdings, propertyId)?.name ?? 'Missing property',
      })).map(({ propertyId, name }) => (
        <Fragment key={propertyId}>
          <h4 className="caps">{name}</h4>
          <ul className="grid gap-1.5 mb-3 small">
            {projects
              .filter(({ before }) => before.propertyId === propertyId)
              .map(({ before, after }) => (
                <Project key={after.id} before={before} after={after} />
              ))}
            {notices
              .filter((notice) => notice.propertyId === propertyId)
              .map(({ summary, isHeld }, place) => (
                // oxlint-disable-next-line react/no-array-index-key -- two deliveries of one day read alike
                <li key={place} className={isHeld && 'loss'}>
                  {/* It stands above them. */}
                  {summary.replace(`${name}: `, '')}
                </li>
              ))}
          </ul>
        </Fragment>
      ))}
      <p className="small hint">
        These property results are applied together with the approved campaign days. Review blocked results before
        starting the next session.
      </p>
    </Disclosure>
  )
}

/**
 * Only these two states have a tone of their own; any other status is shown as neutral.
 */
const tones = { blocked: 'danger', completed: 'strong' } as const

function Project({ before, after }: { before: PropertyJob; after: QuotedJob }) {
  const { status, message, paidCopper } = after
  // The comparison also narrows the type, so that tones can be indexed by status without a cast.
  const tone = status === 'blocked' || status === 'completed' ? tones[status] : 'neutral'
  return (
    <li className="days-job">
      <span>
        <strong>{before.name}</strong> <Badge tone={tone}>{status}</Badge>
      </span>
      <span className="days-job-stages" aria-hidden>
        {jobStages(before).map(({ name, laborDays }, stage) => (
          <i
            key={name}
            style={
              {
                '--days': laborDays,
                '--was': percentDone(before, stage, laborDays),
                '--will': percentDone(after, stage, laborDays),
              } as CSSProperties
            }
          />
        ))}
      </span>
      <span>
        {message}
        {paidCopper > 0 && <span className="hint"> · labor paid {formatCopper(paidCopper)}</span>}
      </span>
    </li>
  )
}

/**
 * Gives the fill of one stage as a CSS width. Both calls take laborDays from the stages of the
 * stored job, so the two values of a bar are on the same scale.
 */
function percentDone({ status, stage, progress }: QuotedJob, place: number, laborDays: number): string {
  // A completed job is full at every stage, whatever its stage and progress say. In a running one,
  // the stages before the current one are full.
  if (status === 'completed' || place < stage) return '100%'
  // Progress counts 100 for each labor day, so dividing by the days gives percent at once. At
  // stage 1 with progress 150 and 3 labor days, place 0 is 100%, place 1 is 50% and place 2 is 0%.
  return place > stage ? '0%' : `${progress / laborDays}%`
}

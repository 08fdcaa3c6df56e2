/*
 * Draws one problem as a list item that unfolds, and formats the times and spans shown beside it.
 * Tag, component and time stay in sight, while the children sit in the fold. The formatters turn
 * an unknown value into a dash, so callers can pass optional fields straight on.
 */
import type { ReactNode } from 'react'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { hoursAndMinutes } from '../monitor-text.ts'

interface IssueProps {
  /** How it is marked: by its severity, or as over. */
  mark: string
  tag: string
  component: string
  when: string
  children: ReactNode
}

/** A problem in one line, with the rest of it folded. */
export function Issue({ mark, tag, component, when, children }: IssueProps) {
  const summary = (
    <>
      <span className="monitor-tag">{tag}</span>
      <span>{component}</span>
      <small className="hint figure">{when}</small>
    </>
  )
  return (
    <li className="monitor-issue" data-severity={mark}>
      <Disclosure variant="inline" summary={summary} bodyClassName="monitor-issue-more">
        {children}
      </Disclosure>
    </li>
  )
}

/**
 * The h23 cycle writes midnight as 00, also where the reader's locale would use a 12-hour clock.
 */
const minute: Intl.DateTimeFormatOptions = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }
const dayAndMinute: Intl.DateTimeFormatOptions = { dateStyle: 'medium', timeStyle: 'short' }

/**
 * Zero is treated like undefined and gives a dash, not a time in 1970.
 */
export const clockTime = (time: number | undefined) =>
  time ? new Date(time).toLocaleTimeString(undefined, minute) : '—'
export const localTime = (time: number | undefined) =>
  time ? new Date(time).toLocaleString(undefined, dayAndMinute) : '—'

export function shortSpan(ms: number | undefined): string {
  // Only undefined gives a dash; a span of 0 is a real value and goes on to be formatted.
  if (ms === undefined) return '—'
  const minutes = Math.round(ms / 60_000)
  // Below two days the span is told in hours and minutes, from there in whole days rounded down:
  // 71 hours are 4260 minutes, which gives '2d'.
  return minutes < 2880 ? hoursAndMinutes(minutes) : `${Math.floor(minutes / 1440)}d`
}

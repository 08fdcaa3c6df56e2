/*
 * Draws several records as one folding row of the activity, on the browser's own details element.
 * The fold supplies the heading line and a list, and its children are meant to be the parts, which
 * are list items and need that list around them.
 */
import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatMoment } from '#platform/format-moment.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'

interface ActivityFoldProps {
  /** Links lead to it. */
  id: string | undefined
  /**
   * Only the starting state: folding is left to the browser, and React writes the attribute again
   * only when this value changes.
   */
  defaultOpen: boolean
  icon: NavigationIcon
  title: string
  at: number
  detail: string
  /**
   * Stands in the summary, so it is seen while the row is folded too.
   */
  total: ReactNode
  children: ReactNode
}

/** Several records that belong together, as one row of the activity. */
export function ActivityFold({ id, defaultOpen, icon, title, at, detail, total, children }: ActivityFoldProps) {
  return (
    <details id={id} open={defaultOpen} className="activity-fold">
      <summary className="activity-line is-pictured">
        <FantasyIcon ui={icon} size={40} />
        <span className="activity-what">
          {title} <ChevronDown className="ico disclosure-chevron" aria-hidden />
        </span>
        {total}
        <span className="activity-when">
          {formatMoment(at)} · {detail}
        </span>
      </summary>
      <ul>{children}</ul>
    </details>
  )
}

interface ActivityPartProps {
  who: string
  isOwn: boolean
  amount: ReactNode
  children: ReactNode
}

/** One record of a row. */
export function ActivityPart({ who, isOwn, amount, children }: ActivityPartProps) {
  return (
    <li className="activity-line">
      <p className="activity-what">{isOwn ? <strong>{who} (you)</strong> : who}</p>
      {amount}
      <p className="activity-when">{children}</p>
    </li>
  )
}

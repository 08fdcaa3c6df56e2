import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatMoment } from '#shell/history/format-moment.ts'

interface ActivityFoldProps {
  /** Links lead to it. */
  id: string | undefined
  defaultOpen: boolean
  icon: ReactNode
  title: string
  at: number
  detail: string
  total: ReactNode
  children: ReactNode
}

/** Several records that belong together, as one row of the activity. */
export function ActivityFold({ id, defaultOpen, icon, title, at, detail, total, children }: ActivityFoldProps) {
  return (
    <details id={id} open={defaultOpen} className="activity-fold">
      <summary className="activity-line">
        <p className="activity-what">
          {icon} {title}
        </p>
        <span className="figure font-semibold">{total}</span>
        <p className="activity-when">
          {formatMoment(at)} · {detail}
        </p>
        <ChevronDown className="ico disclosure-chevron" aria-hidden />
      </summary>
      <ul className="activity-parts">{children}</ul>
    </details>
  )
}

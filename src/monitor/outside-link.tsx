import type { ComponentPropsWithoutRef } from 'react'
import type { MonitorLink } from '#contract/accounts/monitor-journal.ts'

/** Leads to another site, which doesn't learn from where. */
export function OutsideLink({ children, ...rest }: ComponentPropsWithoutRef<'a'>) {
  return (
    <a {...rest} target="_blank" rel="noreferrer">
      {children}
    </a>
  )
}

/** The proofs beside a statement. What isn't a secure address may be anything, and is left out. */
export function EvidenceLinks({ links }: { links: readonly MonitorLink[] }) {
  const safe = links.filter(({ url }) => url.startsWith('https://'))
  if (safe.length === 0) return null
  return (
    <ul className="flex flex-wrap gap-x-4">
      {safe.map(({ label, url }) => (
        <li key={url}>
          <OutsideLink className="link" href={url}>
            {label} <span className="arrow arrow--out">↗</span>
          </OutsideLink>
        </li>
      ))}
    </ul>
  )
}

import { useLinkProps } from '@tanstack/react-router'
import type { ReactNode } from 'react'

/** Tells the account page and the journal that an address leads somewhere in the monitor, even if it is the same one. */
export function announceDestination(): void {
  window.dispatchEvent(new Event('coinreckon-monitor-destination'))
}

interface MonitorLinkProps {
  /** The end of the address. */
  place: string
  isCurrent?: boolean
  className?: string
  'aria-label'?: string
  'data-severity'?: string
  'data-count'?: number
  children: ReactNode
}

/** A link to a place of the monitor, which opens also when the address has it already. */
export function MonitorLink({ place, isCurrent = false, children, ...rest }: MonitorLinkProps) {
  const link = useLinkProps({
    to: '/account',
    hash: place,
    // Whoever opens the place brings it into view.
    resetScroll: false,
    hashScrollIntoView: false,
    // The address changes first.
    onClick: () => setTimeout(announceDestination),
  })
  return (
    // The router takes every link to this page for the current one.
    <a {...link} {...rest} aria-current={isCurrent ? 'page' : undefined}>
      {children}
    </a>
  )
}

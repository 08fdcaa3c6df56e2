import type { ReactNode } from 'react'

interface SiteFrameProps {
  children: ReactNode
  /** The footer is light, or dark. */
  footer?: 'paper' | 'ink'
}

/** What stands around every page of the website, and around the account's. */
export function SiteFrame({ children }: SiteFrameProps) {
  return <main id="main">{children}</main>
}

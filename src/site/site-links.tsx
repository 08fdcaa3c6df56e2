import { useLinkProps } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'
import type { SitePage } from './site-navigation.ts'

interface SiteLinkProps {
  page: SitePage
  onClick?: () => void
}

/** A link in the site's menus, marked where its page is open. */
export function SiteLink({ page, onClick }: SiteLinkProps) {
  return (
    <AppLink href={page.path} activeOptions={{ exact: true, includeSearch: false }} onClick={onClick}>
      {page.label}
    </AppLink>
  )
}

/** The mark with the name beside it. It leads home, and never counts as the current page. */
export function BrandLink({ children }: { children: ReactNode }) {
  const link = useLinkProps({ to: '/welcome' })
  return (
    <a {...link} className="site-brand" aria-current={undefined}>
      <img src="/brand/kobold-icon-128.png" width={40} height={40} alt="" />
      {children}
    </a>
  )
}

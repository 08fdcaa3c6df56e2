/*
 * Draws the header, the main part and the footer around a page's children. The current path steers
 * it: it names the main part, and as the header's key it throws the header's state away on each
 * change of path. That state is only whether the menu is open, which the button, the links and the
 * Escape key change.
 */
import { useLocation } from '@tanstack/react-router'
import { pageAt } from '#contract/pages.ts'
import { Menu, X } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { SkipLink } from '#shell/frame/skip-link.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import '#shell/scenery/scene-tones.css'
import { buttonClass } from '#ui/controls/button.tsx'
import { SiteFooter, type SiteFooterProps } from './site-footer.tsx'
import { BrandLink, SiteLink } from './site-links.tsx'
import { accountPage, firstPage, headerNavigation, openAppLabel } from './site-navigation.ts'
import './site.css'

interface SiteFrameProps {
  children: ReactNode
  footer?: SiteFooterProps['tone']
}

/**
 * What stands around every page of the website, and around the account's. Such a page opens without a campaign, and without
 * all that the application has around its screens.
 */
export function SiteFrame({ children, footer = 'paper' }: SiteFrameProps) {
  // Only the path is selected, so going from /account to /account?tab=characters keeps the header
  // and an open menu. A path for which pageAt finds no page leaves the main part without a label.
  const pathname = useLocation({ select: (location) => location.pathname })
  return (
    <div className="site scene-tones">
      <SkipLink />
      {/* On another page, its menu is closed. */}
      <SiteHeader key={pathname} />
      <main id="main" tabIndex={-1} aria-label={pageAt(pathname)?.title}>
        {children}
      </main>
      <SiteFooter tone={footer} />
    </div>
  )
}

function SiteHeader() {
  const [isOpen, setOpen] = useState(false)
  // Links need this as well as the key: a link to the page that is already open changes no path,
  // so the header would stay as it is.
  const close = () => setOpen(false)
  // Ties the button to the menu for assistive technology, and lets the Escape handler find the
  // menu's element.
  const menuId = useId()
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // The window is listened to only while the menu is open. Closing it or leaving the page runs
    // the cleanup, which must be given the same function to remove it.
    if (!isOpen) return undefined
    const closeOnEscape = ({ key }: KeyboardEvent) => {
      if (key !== 'Escape') return
      setOpen(false)
      // Whoever stood in the menu goes on at its button.
      if (document.getElementById(menuId)?.contains(document.activeElement)) button.current?.focus()
    }
    window.addEventListener('keydown', closeOnEscape)
    return () => window.removeEventListener('keydown', closeOnEscape)
  }, [isOpen, menuId])
  const Icon = isOpen ? X : Menu
  return (
    <header className="site-head">
      <BrandLink>
        <span className="read-aloud">Coinreckoner, The Party Ledger: home</span>
        <span aria-hidden>
          <strong>Coinreckoner</strong>
          <small>The Party Ledger</small>
        </span>
      </BrandLink>
      <nav id={menuId} aria-label="Website" data-open={isOpen}>
        <ul>
          {[firstPage, ...headerNavigation].map((page) => (
            <li key={page.path}>
              <SiteLink page={page} onClick={close} />
            </li>
          ))}
        </ul>
        <SiteLink page={accountPage} onClick={close} />
      </nav>
      <AppLink href="/" className={buttonClass('secondary')}>
        {openAppLabel}
      </AppLink>
      <button
        ref={button}
        type="button"
        className={buttonClass('ghost', 'site-menu-button')}
        aria-expanded={isOpen}
        aria-controls={menuId}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon className="ico" aria-hidden />
        <span>Menu</span>
      </button>
    </header>
  )
}

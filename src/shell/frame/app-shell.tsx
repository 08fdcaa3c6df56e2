import { useLocation } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { classNames } from '#ui/class-names.ts'
import './frame.css'
import { HeaderBar } from './header-bar.tsx'
import { NavLinks } from './nav-links.tsx'
import { Rail } from './rail.tsx'
import { useShellSlots } from './shell-slots.ts'

interface AppShellProps {
  children: ReactNode
  /** `prose` is as wide as a text is read well. */
  width?: 'wide' | 'prose'
}

/** The frame around every campaign screen: where you are, who you are, and the way to everywhere else. */
export function AppShell({ children, width = 'wide' }: AppShellProps) {
  const { role } = useSeat()
  const pathname = useLocation({ select: (location) => location.pathname })
  const { notices } = useShellSlots()
  return (
    <div className={classNames('shell', `role-${role}`, pathname === '/maps' && 'maps-shell')}>
      <a className="skip" href="#main" onClick={skipToContent}>
        Skip to content
      </a>
      <Rail />
      <div className="column">
        <HeaderBar />
        {notices.map((Notice, index) => (
          <Notice key={index} />
        ))}
        <main id="main" tabIndex={-1} className={classNames(width === 'prose' && 'mx-auto w-full max-w-[46rem]')}>
          {children}
        </main>
      </div>
      <nav className="tabbar" aria-label="Sections">
        <NavLinks />
      </nav>
    </div>
  )
}

/** Moves there without the address learning of it. */
function skipToContent(event: React.MouseEvent): void {
  event.preventDefault()
  const main = document.getElementById('main')
  main?.focus({ preventScroll: true })
  main?.scrollIntoView({ block: 'start' })
}

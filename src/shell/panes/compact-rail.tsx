/*
 * Draws a narrow column of links with a panel that unfolds to the full menu. One click handler on
 * the whole column sees each click before the links do: it folds the panel, and sends the address
 * to the second pane if that one has the focus. Otherwise the link does its own work. Escape folds
 * the panel as well.
 */
import { Menu, X } from 'lucide-react'
import { type MouseEvent, useId, useState } from 'react'
import { BrandMark } from '#ui/brand-mark.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { openManagement } from '../frame/management-button.tsx'
import { NavLinks } from '../frame/nav-links.tsx'
import { ToolLinks } from '../frame/tool-links.tsx'
import { WebsiteLink } from '../frame/website-link.tsx'
import { AppLink } from '../links/app-link.tsx'
import { homePath } from '../links/app-paths.ts'
import { useSplitView } from './split-view.ts'

/** The way around while two panes need the width; its links lead the pane that has the focus. */
export function CompactRail() {
  const { focused, navigatePane } = useSplitView()
  const [isExpanded, setExpanded] = useState(false)
  const panel = useId()
  const lead = (event: MouseEvent) => {
    // A click often lands on an icon within a link, so the link is looked for upwards. The button
    // that unfolds the panel lies in none, and its click passes untouched.
    const link = event.target instanceof Element && event.target.closest('a')
    // With a modifier key the browser may open a tab or window of its own: the panes stay as they
    // are, and so does the panel.
    if (!link || event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return
    // Stands before the next check, so that the panel folds whichever pane is led.
    setExpanded(false)
    if (focused !== 'secondary' || link.origin !== window.location.origin) return
    event.preventDefault()
    // Called while the event is still on its way down, this keeps it from the link's own click
    // handler, which could otherwise navigate as well.
    event.stopPropagation()
    navigatePane('secondary', link.pathname + link.search + link.hash)
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- follows the links inside
    <aside
      className="compact-rail"
      onClickCapture={lead}
      onKeyDown={({ key }) => key === 'Escape' && setExpanded(false)}
    >
      <AppLink href={homePath} className="brand" aria-label="Coinreckoner home">
        <BrandMark />
      </AppLink>
      <nav className="nav" aria-label="Sections">
        <NavLinks layout="compact" />
      </nav>
      <IconButton
        label={isExpanded ? 'Collapse menu' : 'Expand menu'}
        aria-expanded={isExpanded}
        aria-controls={panel}
        onClick={() => setExpanded(!isExpanded)}
      >
        {isExpanded ? <X className="ico" aria-hidden /> : <Menu className="ico" aria-hidden />}
      </IconButton>
      <div id={panel} hidden={!isExpanded} className={isExpanded ? 'rail-panel' : undefined}>
        <p className="small hint">Your campaign companion</p>
        <nav className="nav" aria-label="All sections">
          <NavLinks />
        </nav>
        <div className="band" />
        <ToolLinks />
        <LinkButton className="mx-2 mt-3" onClick={openManagement}>
          Settings & Management
        </LinkButton>
        <WebsiteLink className="mt-auto" />
      </div>
    </aside>
  )
}

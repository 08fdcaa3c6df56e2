/*
 * Lays out the side column: the brand as a link home, the places, the campaign's tools and a short
 * description with a website link.
 */
import { BrandMark } from '#ui/brand-mark.tsx'
import { AppLink } from '../links/app-link.tsx'
import { homePath } from '../links/app-paths.ts'
import { NavLinks } from './nav-links.tsx'
import { ToolLinks } from './tool-links.tsx'
import { WebsiteLink } from './website-link.tsx'

/** The way around on wide screens; narrow ones have the tab bar. */
export function Rail() {
  // The places stand in a landmark named "Sections", while the tools bring their own, so a screen
  // reader can tell the two apart.
  return (
    <aside className="rail">
      <AppLink href={homePath} className="brand">
        <BrandMark />
        <span>
          <strong>Coinreckoner</strong>
          <small>Your campaign companion</small>
        </span>
      </AppLink>
      <div className="band" />
      <nav className="nav" aria-label="Sections">
        <NavLinks />
      </nav>
      <div className="band" />
      <ToolLinks />
      <div className="about">
        <p className="caps">Campaign ledger</p>
        <p>Manage party funds, inventory, and shops.</p>
        <WebsiteLink />
      </div>
    </aside>
  )
}

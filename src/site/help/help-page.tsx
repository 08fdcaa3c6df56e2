/*
 * Shows the help page in the site's frame: a heading with a short introduction, and below it the
 * guide. The guide is a separate part, imported when it is first needed, with a line of text in
 * its place until then.
 */
import { lazyPart } from '#ui/lazy-part.tsx'
import { PageHero } from '../page-hero.tsx'
import { SiteFrame } from '../site-frame.tsx'
import { supportAddress } from '../site-settings.ts'
import './help.css'

/** The topics are a book: the page's head is there before them. */
const AddressedGuide = lazyPart(
  async () => (await import('./addressed-guide.tsx')).AddressedGuide,
  'Opening your guide…',
)

/**
 * The line about email appears only when a support address is set, so a site without one offers no
 * empty link. The guide gets no props: nothing about the address is handed down from here.
 */
export function HelpPage() {
  return (
    <SiteFrame>
      <PageHero kicker="The Coinreckoner field guide" title="A little help, adventurer.">
        <p className="site-lead">
          Menus, money, encounters and recovery. Find a topic and jump straight to the tool you need.
        </p>
        {supportAddress && (
          <p className="small hint">
            Still stuck, or have feedback? Email <a href={`mailto:${supportAddress}`}>{supportAddress}</a>.
          </p>
        )}
      </PageHero>
      <section className="help-page">
        <AddressedGuide />
      </section>
    </SiteFrame>
  )
}

import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { ProductShot } from '../product-shot.tsx'
import { SiteFrame } from '../site-frame.tsx'
import { SmallCaps } from '../site-marks.tsx'
import { openAppLabel } from '../site-navigation.ts'
import { androidRelease } from '../site-settings.ts'
import { AreasCarousel } from './areas-carousel.tsx'
import { CampaignFlow } from './campaign-flow.tsx'
import landscape from './drawings/landscape.svg?raw'
import './landing.css'
import { MakersNote } from './makers-note.tsx'
import { Platforms } from './platforms.tsx'
import { PromoVideo } from './promo-video.tsx'
import { SiteAnnouncement } from './site-announcement.tsx'
import { Ticks } from './ticks.tsx'
import { TreasuryEntry } from './treasury-entry.tsx'
import { TwoSeats } from './two-seats.tsx'

/** The website's first page: what Coinreckoner is, for somebody who has never seen it. */
export function WelcomePage() {
  return (
    <SiteFrame>
      <SiteAnnouncement />
      <Hero />
      <Loot />
      <MakersNote />
      <section className="landing-part landing-areas-part" aria-labelledby="areas">
        <div className="landing-head">
          <SmallCaps>Everything around the ledger</SmallCaps>
          <h2 id="areas">Eight parts of one campaign</h2>
          <p className="site-lead">Purchases, voyages, property income and loot all post to the same ledger.</p>
        </div>
        <AreasCarousel />
      </section>
      <CampaignFlow />
      <TwoSeats />
      <section className="landing-part" aria-label="At a glance">
        <TreasuryEntry />
        <div className="landing-entry">
          <SmallCaps>At the table</SmallCaps>
          <h3 className="heading">Three ways to play</h3>
          <p>Local at one table, Turn-based between sessions, or Live online. One party, a shared ledger.</p>
        </div>
        <div className="landing-entry">
          <SmallCaps>Behind the screen</SmallCaps>
          <h3 className="heading">The DM keeps the keys</h3>
          <p>The DM controls access and permissions, and approves anything that needs a ruling.</p>
        </div>
      </section>
      <Platforms />
    </SiteFrame>
  )
}

function Hero() {
  return (
    <section className="landing-hero" aria-labelledby="welcome-title">
      {/* Part of the page's own script: a file would come after the words, and the party would jump into view. */}
      <div className="landing-road" aria-hidden dangerouslySetInnerHTML={{ __html: landscape }} />
      <div className="landing-hero-in">
        <div className="landing-words">
          {androidRelease && (
            <AppLink className="landing-news" href={`/updates#android-${androidRelease.version}`}>
              <SmallCaps as="span">New</SmallCaps> Android {androidRelease.version} is here{' '}
              <span className="arrow" aria-hidden>
                →
              </span>
            </AppLink>
          )}
          <SmallCaps>The party ledger for tabletop campaigns</SmallCaps>
          <h1 id="welcome-title">
            Split the loot. <em>Run the whole campaign.</em>
          </h1>
          <p className="site-lead">
            Every coin, item and purchase lands in one shared ledger. Around it: character sheets, shops and trade,
            maps, encounters, downtime and live rooms for the whole party.
          </p>
          <div className="site-actions">
            <AppLink href="/" className={buttonClass('primary', 'btn--great')}>
              {openAppLabel}
            </AppLink>
            <AppLink href="/features" className={buttonClass('secondary', 'btn--great')}>
              Tour the features
            </AppLink>
          </div>
          <p className="small hint">100% free, supported by donations</p>
        </div>
        <PromoVideo />
      </div>
    </section>
  )
}

function Loot() {
  return (
    <section className="landing-part landing-loot" aria-labelledby="loot">
      <div className="landing-head">
        <SmallCaps ornament>Where it all began</SmallCaps>
        <h2 id="loot">
          Loot, settled <em>fairly.</em>
        </h2>
        <p className="site-lead">
          Award the hoard after a fight, review it, and send it once to one purse or split the coins evenly across the
          party. Every coin is recorded, down to the copper.
        </p>
      </div>
      <Ticks
        lines={[
          'Five coin denominations with conversion, payments and transfers',
          'Guaranteed items and weighted loot tables per encounter',
          'Even coin splits to the copper, with the leftover sent where you choose',
          'A party treasure pool: claim Need, Greed or Pass, and the DM resolves fairly',
          'A review step before the one-time transfer, so nothing is paid twice',
          'Character purses, party funds and a full activity ledger with voiding',
        ]}
      />
      <ProductShot name="loot" />
    </section>
  )
}

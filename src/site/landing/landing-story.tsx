/*
 * Puts the sections below the opening of the first page in reading order, some written here and
 * others taken from their own components. The router's location is narrowed to its hash before it
 * reaches `useAddressed`, so other changes of the address don't render this component again, and
 * an empty hash is passed on as undefined. WelcomePage loads this component lazily and in the
 * browser only, so its sections are absent from the page that the server draws.
 */
import { useLocation } from '@tanstack/react-router'
import { useAddressed } from '#ui/use-addressed.ts'
import { ProductShot } from '../product-shot.tsx'
import { SmallCaps } from '../site-marks.tsx'
import { AreasCarousel } from './areas-carousel.tsx'
import { CampaignFlow } from './campaign-flow.tsx'
import { MakersNote } from './makers-note.tsx'
import { Platforms } from './platforms.tsx'
import { Ticks } from './ticks.tsx'
import { TreasuryEntry } from './treasury-entry.tsx'
import { TwoSeats } from './two-seats.tsx'

/** What the first page tells below its first words. */
export function LandingStory() {
  // The browser looked for the place that the address names before any of this was here.
  useAddressed(useLocation({ select: ({ hash }) => hash || undefined }))
  // Most sections take their name from a heading through `aria-labelledby`, so those heading ids
  // must stay unique across the components gathered here. "At a glance" has no heading of its own
  // and carries an `aria-label` instead. TreasuryEntry renders nothing until a large enough total
  // has arrived, so the two entries after it must also make sense without it, and they move when
  // it appears.
  return (
    <>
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
    </>
  )
}

/**
 * Pairs the promises about loot with a picture of the product. Ticks uses each line as its React
 * key, so two identical lines in this list would clash.
 */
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

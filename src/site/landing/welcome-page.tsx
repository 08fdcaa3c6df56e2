import { ClientOnly } from '@tanstack/react-router'
import { Suspense, useEffect, useState } from 'react'
import type { AnswerAt } from '#contract/accounts/account-operations.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { SiteFrame } from '../site-frame.tsx'
import { SmallCaps } from '../site-marks.tsx'
import { openAppLabel } from '../site-navigation.ts'
import { androidRelease } from '../site-settings.ts'
import landscape from './drawings/landscape.svg?raw'
import './landing.css'
import { PromoVideo } from './promo-video.tsx'

/** Loads once the first words are there: on a slow connection, they would wait for it. */
const LandingStory = lazyPart(async () => (await import('./landing-story.tsx')).LandingStory)

const storyToCome = <div className="landing-story" aria-busy />

/** The website's first page: what Coinreckoner is, for somebody who has never seen it. */
export function WelcomePage() {
  return (
    <SiteFrame>
      <SiteAnnouncement />
      <Hero />
      <ClientOnly fallback={storyToCome}>
        <Suspense fallback={storyToCome}>
          <LandingStory />
        </Suspense>
      </ClientOnly>
    </SiteFrame>
  )
}

/** Drawn while building, so it knows nothing of the device: what does belongs into the story, or comes with an effect. */
function Hero() {
  return (
    <section className="landing-hero" aria-labelledby="welcome-title">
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
      {/* Part of the page itself: a file would come after the words, and the party would jump into view. */}
      <div className="landing-road" aria-hidden dangerouslySetInnerHTML={{ __html: landscape }} />
    </section>
  )
}

/** What the site's owner has to say to everybody. */
function SiteAnnouncement() {
  const [answer, setAnswer] = useState<AnswerAt<'site-announcement'>>()
  useEffect(() => {
    const visit = new AbortController()
    accountRequest('site-announcement', undefined, visit.signal).then(setAnswer, () => {})
    return () => visit.abort()
  }, [])
  const announcement = answer?.announcement
  if (!announcement) return null
  return (
    <aside className="landing-announcement" aria-label="Site announcement">
      <SmallCaps>From the owner</SmallCaps>
      <h2 className="subheading">{announcement.title}</h2>
      <p>{announcement.message}</p>
    </aside>
  )
}

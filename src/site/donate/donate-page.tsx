/*
 * Shows the appeal for donations and, below it, whatever the server says about where to donate.
 * The page itself is fixed text; DonationOptions makes the request through useAnswer and turns its
 * outcome into a failure with a retry, a loading line, a closed notice or the link.
 */
import { ArrowUpRight, Heart } from 'lucide-react'
import { parseUrl } from '#contract/parse-url.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import market from '#shell/scenery/drawings/market-street.svg?no-inline'
import tavern from '#shell/scenery/drawings/tavern.svg?no-inline'
import { useAnswer } from '#shell/use-answer.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { PageHero } from '../page-hero.tsx'
import { SiteFrame } from '../site-frame.tsx'
import './donate.css'

/** Invites to support the product, where the site's owner has named a place for it. */
export function DonatePage() {
  return (
    <SiteFrame footer="ink">
      <PageHero kicker="A little support goes a long way" title="Support Coinreckoner" scenes={[tavern, market]}>
        <p className="site-lead">
          For the price of one coffee, you can help support the development of Coinreckoner. Donations keep it free for
          every table and pay for hosting.
        </p>
      </PageHero>
      <section className="sheet donate" data-tone="paper" aria-labelledby="donate-title">
        <Heart size={32} aria-hidden />
        <h2 id="donate-title" className="title">
          Keep the adventure going.
        </h2>
        <p>You can keep using Coinreckoner without donating. Thank you for being part of the adventure.</p>
        <DonationOptions />
      </section>
    </SiteFrame>
  )
}

/**
 * Stands outside the component, so that useAnswer gets the same function on every render. The
 * signal is handed on to the request.
 */
const readOptions = (signal: AbortSignal) => accountRequest('site-donations', undefined, signal)

function DonationOptions() {
  const { answer, error, reload } = useAnswer(readOptions)
  // Comes before the check for an answer, since a failed first request leaves none and would
  // otherwise look like loading.
  if (error)
    return (
      <>
        <ErrorLine>Donation options could not be loaded.</ErrorLine>
        <Button variant="secondary" onClick={reload}>
          Try again
        </Button>
      </>
    )
  if (!answer) return <p role="status">Loading donation options…</p>
  // An answer without a usable address is no failure: the visitor reads that donations are closed
  // and gets no retry button.
  const address = parseUrl(answer.donationUrl)
  if (!address) return <p>Donations aren’t open yet. Check back here for a donation link.</p>
  return (
    <>
      <a href={address.href} target="_blank" rel="noopener noreferrer" className={buttonClass('primary', 'btn--great')}>
        Make a donation <ArrowUpRight size={18} aria-hidden />
      </a>
      <p className="small hint">Opens {address.host} in a new tab. Payments are handled by that provider.</p>
    </>
  )
}

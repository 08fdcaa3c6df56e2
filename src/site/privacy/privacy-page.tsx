import type { ReactNode } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { PageHero } from '../page-hero.tsx'
import { SiteFrame } from '../site-frame.tsx'
import { androidRelease, supportAddress } from '../site-settings.ts'
import { securityData, type StoredData, storedData } from './stored-data.ts'
import '../notices.css'
import './privacy.css'

/** Changes with the policy, and so does the changelog: the page promises it. */
const lastUpdated = 'December 30, 2026'

/** The privacy policy. All of it must be true of our own server, whoever runs it. */
export function PrivacyPage() {
  return (
    <SiteFrame>
      <PageHero kicker="Plain words, no fine print" title="Privacy at Coinreckoner">
        <p className="site-lead">
          No ads, no trackers, no analytics scripts. Whoever runs this website never sells your information, and never
          shares it for marketing.
        </p>
        <p className="small hint">Last updated {lastUpdated}</p>
      </PageHero>
      <section className="notice privacy" aria-label="Privacy policy">
        <p className="privacy-opening">
          This page explains what is stored, where, for how long, and how you remove it.
        </p>
        <PolicySection id="device" title="What stays on your device">
          <p>
            A campaign in Local mode stays in this browser{androidRelease && ' or the Android app'}. It reaches the
            server only when you share it or save a copy in your account. What never leaves it:
          </p>
          <ul className="privacy-plain">
            <li>your private PDF books and your audio library</li>
            <li>your preferences and your views of maps</li>
            <li>backups that you save on the device</li>
          </ul>
          <p>
            Clearing the site’s data{androidRelease && ' or uninstalling the app'} deletes them. Export a backup to keep
            a copy.
          </p>
        </PolicySection>
        <PolicySection id="server" title="What the server stores when you use an account or a shared room">
          <DataList entries={storedData} />
        </PolicySection>
        <PolicySection id="security" title="Security limits">
          <p>Against guessed passwords and abuse, the server counts for a short while:</p>
          <DataList entries={securityData} />
        </PolicySection>
        <PolicySection id="cookies" title="Cookies">
          <p>
            There is one: <code>coinreckon-app</code> remembers that this browser has opened the app, so the plain
            address goes straight to it. It lasts for 400 days after your last visit. Signing in needs no cookie: your
            browser keeps a token for it in its own storage until you sign out. It also keeps a mark that somebody
            signed in there, so that others who guess at your password can’t keep you out. For each shared campaign that
            you joined as a player it keeps a key to your seat, until you leave the room. There are no advertising or
            tracking cookies.
          </p>
        </PolicySection>
        <PolicySection id="others" title="Who else handles data">
          <ul className="notice-facts">
            <Fact name="Hosting">
              Whoever runs this website chose where its server stands. The companies that it runs on and that pass your
              requests on to it see your browser’s address, and may keep a record of it for a while.
            </Fact>
            <Fact name="Cloudflare">
              Only where signing in, signing up or resetting a password shows a human check: Cloudflare runs that check,
              and receives technical signals from your browser for it.
            </Fact>
            <Fact name="Open5e">
              When you search the open rules, our server does the searching. From Open5e it only gets whole sections of
              the rules, which it keeps for up to a week: what you type never leaves the server. Encounters of a
              campaign on your device load the public list of creatures from Open5e directly, which then sees your
              browser’s address. No account, campaign or character data is sent.
            </Fact>
            <Fact name="Donations">
              If they are open, they are handled by the provider that the donation link names, on its own site.
            </Fact>
            {androidRelease && <Fact name="GitHub">The file of the Android app is published there.</Fact>}
            <Fact name="Email">What you write to {contact} also passes through the email services on both sides.</Fact>
          </ul>
        </PolicySection>
        <PolicySection id="public-numbers" title="Public numbers">
          <p>
            The home page can show one total of the coins spent across all shared campaigns. It never names a person or
            a campaign.
          </p>
        </PolicySection>
        <PolicySection id="deleting" title="Deleting your data">
          <p>
            You delete your campaigns yourself. Of a shared one, a recovery copy stays in your cloud backups until you
            delete that too.
          </p>
          <p>
            To delete your account and everything linked to it, write to {contact} from the account’s own address. It is
            done within 30 days. Campaigns that you host are closed, and their players keep the sessions they played.
            What you wrote or rolled in campaigns of others stays a part of them, with the name that you had there. Bug
            reports, reports about profiles and staff notes stay, without your name.
          </p>
          <p>
            Campaigns on your devices stay there, and whoever signs in there next can open them. Clear the site’s data
            first.
          </p>
          <p>Backups of the server’s database can hold what was deleted until newer ones take their place.</p>
        </PolicySection>
        <PolicySection id="children" title="Children">
          <p>
            Coinreckoner is not directed at children under 13. If a child has made an account, write to {contact} and it
            is removed.
          </p>
        </PolicySection>
        <PolicySection id="changes" title="Changes and contact">
          <p>
            When this policy changes, so does the date at the top, and the <AppLink href="/updates">Changelog</AppLink>{' '}
            says so. Questions? Write to {contact}.
          </p>
        </PolicySection>
      </section>
    </SiteFrame>
  )
}

const contact = supportAddress ? <a href={`mailto:${supportAddress}`}>{supportAddress}</a> : 'whoever runs this website'

function PolicySection({ id, title, children }: { id: string; title: string; children: ReactNode }) {
  useAddressed(id)
  return (
    <div className="privacy-section">
      <h2 id={id}>{title}</h2>
      <div>{children}</div>
    </div>
  )
}

function DataList({ entries }: { entries: readonly StoredData[] }) {
  return (
    <ul className="notice-facts">
      {entries.map(({ name, text }) => (
        <Fact key={name} name={name}>
          {text}
        </Fact>
      ))}
    </ul>
  )
}

function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <li>
      <strong>{name}</strong>
      <span>{children}</span>
    </li>
  )
}

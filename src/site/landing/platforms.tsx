/*
 * Shows where Coinreckoner runs: a seat for the browser, a seat for Android, and a note on what an
 * account adds. The browser seat and the account note are fixed, while `androidRelease` decides
 * the wording of the Android seat and whether the comparison line appears. Both read the same
 * setting directly, so they can't disagree about whether there is an app.
 */
import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { SmallCaps } from '../site-marks.tsx'
import { openAppLabel } from '../site-navigation.ts'
import { androidRelease } from '../site-settings.ts'

/**
 * The comparison line links to a place on the downloads page and is left out while there is no
 * release to compare. AndroidSeat is always rendered, since it has its own text for that case and
 * keeps the row at two seats.
 */
export function Platforms() {
  return (
    <section className="landing-part" aria-labelledby="platforms">
      <div className="landing-head">
        <SmallCaps ornament>Browser and Android</SmallCaps>
        <h2 id="platforms">
          Start in the browser, <em>or take it with you.</em>
        </h2>
      </div>
      <div className="landing-seats">
        <div className="landing-seat">
          <SmallCaps>Browser · no download</SmallCaps>
          <h3 className="heading">Always the latest version</h3>
          <p>
            Open Coinreckoner in your PC’s or phone’s browser. Open screens in separate windows across monitors, or cast
            the player display to a TV.
          </p>
          <AppLink href="/" className={buttonClass('primary', 'btn--great')}>
            {openAppLabel}
          </AppLink>
        </div>
        <AndroidSeat />
      </div>
      <div className="landing-account">
        <SmallCaps>With an account</SmallCaps>
        <p>
          Sign in to save memberships, reusable character profiles, and private cloud backups when you choose. Guest
          play stays available.
        </p>
        <AppLink href="/account" className={buttonClass('secondary')}>
          My campaign library
        </AppLink>
      </div>
      {androidRelease && (
        <p className="landing-fine">
          Comparing the browser and Android apps?{' '}
          <AppLink href="/downloads#platform-comparison">See Browser or Android</AppLink>.
        </p>
      )}
    </section>
  )
}

function AndroidSeat() {
  // Returning early here also tells TypeScript that `androidRelease` is set further down, so its
  // version can be read without another check. A change to the seat's frame has to be made in both
  // branches.
  if (!androidRelease)
    return (
      <div className="landing-seat">
        <SmallCaps>Android</SmallCaps>
        <h3 className="heading">Not out yet</h3>
        <p>The Android app hasn’t been released. Until then, Coinreckoner runs in your phone’s browser.</p>
      </div>
    )
  return (
    <div className="landing-seat">
      <SmallCaps>Android 7.0+ · signed APK</SmallCaps>
      <h3 className="heading">Version {androidRelease.version}</h3>
      <p>
        Take the Android app to your next session: device campaigns that work offline, native sharing and file saving.
      </p>
      <AppLink href="/downloads" className={buttonClass('secondary', 'btn--great')}>
        Download for Android
      </AppLink>
    </div>
  )
}

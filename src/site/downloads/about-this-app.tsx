/*
 * Sets side by side the client that is running, the release that is hosted and the Android app
 * that is published, since the three can differ. The first comes from useClient, which may ask the
 * phone; the second from HostedRelease, which waits for a request of its own; the third is a fixed
 * setting. A slow or failed answer to one leaves the others readable. Without a published Android
 * app, its row, its explanation and its links drop out together.
 */
import { useEffect, useState } from 'react'
import { appVersion } from '#contract/app-version.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { appPlugin, isPhoneApp, phonePlatform } from '#platform/phone-bridge.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { describeClient } from '../client-kind.ts'
import { useReleaseIdentity } from '../release-identity.ts'
import { SourceCommit } from '../releases/release-entries.tsx'
import { androidRelease, sourceRepository } from '../site-settings.ts'

/** Tells which builds somebody has before them, for reports and for comparing. */
export function AboutThisApp() {
  // The kind serves only for the link to the website at the end, which appears for android-native;
  // a native client on another platform is labelled but gets no such link.
  const { kind, label, versionLabel, version } = useClient()
  return (
    <div className="downloads-about">
      <h3 id="about-this-app" className="subheading">
        About this app &amp; releases
      </h3>
      <dl className="notice-facts">
        <FactRow label="Your client">
          {label} · {versionLabel} {version}
        </FactRow>
        <FactRow label="Hosted web &amp; backend release">
          <HostedRelease />
        </FactRow>
        {androidRelease && (
          <FactRow label="Published Android download">
            Version {androidRelease.version} · version code {androidRelease.versionCode} · published{' '}
            {androidRelease.date}
          </FactRow>
        )}
      </dl>
      {androidRelease && (
        <p>
          Android browsers use the website. The installed Android app carries its own copy of the app, so a website or
          backend update doesn't change it until you install the next APK. A matching release label doesn't mean
          matching features or a compatible backend.
        </p>
      )}
      <p>
        Local DM play, Live and Turn-based rooms and viewing between sessions all work here. Shared sessions go through
        the hosted server and its permissions. Keep exported backups somewhere outside the app's own storage.
      </p>
      <p>
        <AppLink href="/updates#web-backend">Web &amp; backend history</AppLink>
        {androidRelease && (
          <>
            {' · '}
            <AppLink href="/updates#android-releases">Android history</AppLink>
            {' · '}
            <AppLink href="/downloads">Downloads &amp; file verification</AppLink>
          </>
        )}
        {kind === 'android-native' && (
          <>
            {' · '}
            <a href={`${appOrigins.website}/welcome`}>Open the website</a>
          </>
        )}
      </p>
    </div>
  )
}

/**
 * Describes the client at once with the version this build declares, then again when the phone has
 * answered. An answer of " 1.18.0 " is trimmed by describeClient and shown as "Installed app
 * version 1.18.0".
 */
function useClient() {
  const [installedVersion, setInstalledVersion] = useState('')
  const isNative = isPhoneApp()
  useEffect(() => {
    // A browser has no installed version to ask for, so it stays with the declared one.
    if (!isNative) return
    // Without an answer, the release of this page stands for it.
    appPlugin()
      ?.getInfo()
      .then(({ version }) => setInstalledVersion(version))
      .catch(() => {})
  }, [isNative])
  // Worked out on every render instead of being stored, so that the version and the label that
  // explains it change together.
  return describeClient({ isNative, platform: phonePlatform(), installedVersion, declaredVersion: appVersion })
}

function HostedRelease() {
  const { state, retry } = useReleaseIdentity()
  if (state.status === 'loading') return 'Checking hosted release…'
  // With loading and failed dealt with, the state below is sure to carry an identity.
  if (state.status === 'failed')
    return (
      <>
        Release identity unavailable. <TextButton onClick={retry}>Retry</TextButton>
      </>
    )
  // The commit is both the link's target and its full text, for comparing. The run may be missing,
  // and its link also needs a repository to point into; an answer with a commit alone shows no
  // "Build verification".
  const { commit, runId } = state.identity
  return (
    <>
      <SourceCommit commit={commit}>{commit}</SourceCommit>
      {runId && sourceRepository && (
        <>
          {' · '}
          <a href={`${sourceRepository}/actions/runs/${runId}`}>Build verification</a>
        </>
      )}
    </>
  )
}

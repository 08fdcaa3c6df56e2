/*
 * Turns environment variables into the website's settings while Vite builds or serves it. The
 * plugin's `config` hook comes first: it checks the variables and has Vite put the settings in
 * place of `__SITE_SETTINGS__`. It also keeps the origins and the Android release in variables of
 * the closure, which `transformIndexHtml` reads later for its meta tags. A malformed setting
 * throws out of `config`, before anything is bundled.
 */
import { loadEnv, type Plugin } from 'vite'
import { openRulesSettings } from '#contract/open-rules/open5e.ts'
import { releaseNotes } from '#site/releases/release-notes.ts'
import type { AndroidRelease, SiteSettings } from '#site/site-settings.ts'

type Environment = Readonly<Record<string, string | undefined>>

/** Reads what the website says of its owner. A wrong setting stops the build: nobody would notice the dead link. */
export function readSiteSettings(environment: Environment): SiteSettings {
  const read = (name: string, pattern: RegExp, expected: string) => {
    // Trimmed before the test, so stray spaces around a value do no harm. Blank and absent both
    // end as undefined and skip the pattern.
    const value = environment[name]?.trim()
    if (value && !pattern.test(value)) throw new Error(`The setting ${name} must be ${expected}.`)
    return value || undefined
  }
  // Read ahead of the others because the Android release builds its addresses on it. The pattern
  // allows no slash at the end, so `/releases` can simply be appended.
  const sourceRepository = read(
    'VITE_SOURCE_REPOSITORY',
    /^https:\/\/github\.com\/[\w.-]+\/[\w.-]+$/,
    'a repository such as https://github.com/owner/name',
  )
  return {
    supportAddress: read('VITE_SUPPORT_ADDRESS', /^[\w.+-]+@[\w-]+(?:\.[\w-]+)+$/, 'an e-mail address'),
    sourceRepository,
    socialPage: read(
      'VITE_SOCIAL_PAGE',
      /^https:\/\/(?:www\.)?instagram\.com\/[\w.]+\/?$/,
      'a page such as https://www.instagram.com/name',
    ),
    androidRelease: readAndroidRelease(
      read(
        'VITE_ANDROID_RELEASE',
        /^(?:(?:0|[1-9]\d*)\.){2}(?:0|[1-9]\d*) [1-9]\d* \d{4}-\d{2}-\d{2} [0-9a-f]{64}$/,
        'the version, its code, its day and the file’s SHA-256, such as "1.19.0 27 2026-11-10 5f70…"',
      ),
      sourceRepository,
    ),
    earlierAndroidRelease: read(
      'VITE_EARLIER_ANDROID_RELEASE',
      /^https:\/\/drive\.google\.com\/[^\s"<>]+$/,
      'an address on Google Drive',
    ),
    makerName: read('VITE_MAKER_NAME', /^.{1,60}$/, 'a name of at most 60 characters'),
  }
}

function readAndroidRelease(text: string | undefined, repository: string | undefined): AndroidRelease | undefined {
  if (!text) return undefined
  if (!repository)
    throw new Error('The setting VITE_ANDROID_RELEASE needs VITE_SOURCE_REPOSITORY, where the file is published.')
  // The pattern has already made sure of four parts with single spaces between them; the defaults
  // are there for the compiler.
  const [version = '', versionCode, day = '', sha256 = ''] = text.split(' ')
  const published = new Date(`${day}T00:00:00Z`)
  // The pattern lets through days such as 2026-02-30. A date that rolls over to 2 March no longer
  // starts with the text given. The test for NaN has to come first, since `toISOString` throws on
  // an invalid date.
  if (Number.isNaN(published.getTime()) || !published.toISOString().startsWith(day))
    throw new Error(`The setting VITE_ANDROID_RELEASE names ${day}, which is no day.`)
  const releases = `${repository}/releases`
  const tag = `android-v${version}`
  const filename = `Coinreckon-${version}.apk`
  return {
    version,
    versionCode: Number(versionCode),
    date: longDate(published),
    filename,
    sha256,
    apkUrl: `${releases}/download/${tag}/${filename}`,
    releaseUrl: `${releases}/tag/${tag}`,
    historyUrl: releases,
    checksumUrl: `${releases}/download/${tag}/SHA256SUMS.txt`,
  }
}

function longDate(day: Date): string {
  // The day is midnight in UTC. In a time zone west of it, 2026-11-10 would otherwise be written
  // as November 9.
  return day.toLocaleDateString('en-US', { dateStyle: 'long', timeZone: 'UTC' })
}

/** Downloads and changelog tell what a published app brings: without its note, their links would lead nowhere. */
export function assertHasNote({ version, date }: AndroidRelease, notes = releaseNotes): void {
  const note = notes.find((each) => each.version === version)
  // The release carries its day only in the long form, so the note's day is brought into that form
  // too before they are compared.
  if (!note || longDate(new Date(note.date)) !== date)
    throw new Error(
      `The setting VITE_ANDROID_RELEASE names version ${version} of ${date}. src/site/releases/release-notes.ts needs its note, with that day.`,
    )
}

/** The other origins that this build asks: the server lets its pages reach no more than these. */
export function connectedOrigins(environment: Environment): string[] {
  const { VITE_API_ORIGIN: api } = environment
  // An unset or empty API origin adds no entry, so the list then holds the rules' origin alone.
  return [openRulesSettings(environment).origin, ...(api ? [api] : [])]
}

/** Writes the settings into the application, and leaves marks for the server. */
export function siteSettings(environment?: Environment): Plugin {
  let androidRelease: AndroidRelease | undefined
  let connectsTo: string[] = []
  return {
    name: 'site-settings',
    config({ root = process.cwd() }, { mode, command }) {
      // An environment that is passed in replaces the loaded one entirely. Otherwise `loadEnv`
      // gathers the variables that begin with `VITE_`, its default prefix.
      const given = environment ?? loadEnv(mode, root)
      connectsTo = connectedOrigins(given)
      const settings = readSiteSettings(given)
      ;({ androidRelease } = settings)
      // Only a build insists on the note, so a development server still starts while it is being
      // written.
      if (androidRelease && command === 'build') assertHasNote(androidRelease)
      // Vite inserts the string as code, so the JSON becomes an object literal. Settings that are
      // undefined drop out of it.
      return { define: { __SITE_SETTINGS__: JSON.stringify(settings) } }
    },
    // A mark without content is left out: with no Android release, the page has no
    // `android-release` tag at all.
    transformIndexHtml: () =>
      Object.entries({ 'connects-to': connectsTo.join(' '), 'android-release': androidRelease?.version }).flatMap(
        ([name, content]) => (content ? { tag: 'meta', attrs: { name, content } } : []),
      ),
  }
}

/*
 * Pins down how environment variables become the website's settings, and which values stop a
 * build. The tests hand plain objects straight to the functions, so none of them starts Vite or
 * depends on the machine's own environment.
 */
import { expect, test } from 'vitest'
import { madeUpNote } from '#site/testing/made-up-releases.ts'
import { assertHasNote, connectedOrigins, readSiteSettings } from './site-settings.ts'

const repository = 'https://github.com/coinreckoner/coinreckoner'
/**
 * Two characters, 32 times, make the 64 hexadecimal digits that the setting's pattern asks for.
 */
const sha256 = '5f'.repeat(32)

test('the Android release is told by its version, its day and its file', () => {
  const { androidRelease } = readSiteSettings({
    VITE_SOURCE_REPOSITORY: repository,
    VITE_ANDROID_RELEASE: `1.19.0 27 2026-11-10 ${sha256}`,
  })
  // The one version ends up in the tag, the file name and three of the addresses, the code becomes
  // a number, and the day is written out.
  expect(androidRelease).toEqual({
    version: '1.19.0',
    versionCode: 27,
    date: 'November 10, 2026',
    filename: 'Coinreckon-1.19.0.apk',
    sha256,
    apkUrl: `${repository}/releases/download/android-v1.19.0/Coinreckon-1.19.0.apk`,
    releaseUrl: `${repository}/releases/tag/android-v1.19.0`,
    historyUrl: `${repository}/releases`,
    checksumUrl: `${repository}/releases/download/android-v1.19.0/SHA256SUMS.txt`,
  })
})

test('an Android release without its note stops the build', () => {
  const { androidRelease } = readSiteSettings({
    VITE_SOURCE_REPOSITORY: repository,
    VITE_ANDROID_RELEASE: `1.19.0 27 2026-11-10 ${sha256}`,
  })
  // Gives back a function, since `toThrow` has to make the call itself. Were the release
  // undefined, nothing would throw and the first two expectations would fail.
  const check = (version: string, day: string) => () =>
    androidRelease && assertHasNote(androidRelease, [madeUpNote(version, day)])
  expect(check('1.18.0', '2026-11-10')).toThrow(/names version 1\.19\.0/)
  // A missing version and a wrong day raise the same error, so each pattern picks out the part
  // that matters to its case.
  expect(check('1.19.0', '2026-11-09')).toThrow(/with that day/)
  expect(check('1.19.0', '2026-11-10')).not.toThrow()
})

test('a build names the other origins that it asks', () => {
  const others = { VITE_API_ORIGIN: 'https://api.example', VITE_OPEN_RULES_ORIGIN: 'https://rules.example' }
  // The rules' origin comes first, whatever the order of the variables.
  expect(connectedOrigins(others)).toEqual(['https://rules.example', 'https://api.example'])
  expect(connectedOrigins({ VITE_API_ORIGIN: '' })).toEqual(['https://api.open5e.com'])
})

test('what isn’t set is left out', () => {
  // The result keeps its keys with undefined values, hence the filter. A lone space is trimmed to
  // nothing and counts as not set.
  expect(Object.values(readSiteSettings({ VITE_SUPPORT_ADDRESS: ' ' })).filter(Boolean)).toEqual([])
})

// The first five fail their patterns. The sixth is well formed but lacks the repository, and the
// last has both but names a day that February doesn't have.
test.each([
  [{ VITE_SUPPORT_ADDRESS: 'mailto:help@coinreckoner.example' }, /VITE_SUPPORT_ADDRESS must be an e-mail address/],
  [{ VITE_SOURCE_REPOSITORY: 'javascript:alert(1)' }, /VITE_SOURCE_REPOSITORY must be/],
  [{ VITE_SOCIAL_PAGE: 'http://instagram.com/coinreckoner' }, /VITE_SOCIAL_PAGE must be/],
  [{ VITE_EARLIER_ANDROID_RELEASE: 'https://drive.example/file' }, /VITE_EARLIER_ANDROID_RELEASE must be/],
  [{ VITE_ANDROID_RELEASE: `1.19 27 2026-11-10 ${sha256}` }, /VITE_ANDROID_RELEASE must be/],
  [{ VITE_ANDROID_RELEASE: `1.19.0 27 2026-11-10 ${sha256}` }, /needs VITE_SOURCE_REPOSITORY/],
  [
    { VITE_SOURCE_REPOSITORY: repository, VITE_ANDROID_RELEASE: `1.19.0 27 2026-02-30 ${sha256}` },
    /2026-02-30, which is no day/,
  ],
])('a wrong setting stops the build: %o', (environment, fault) => {
  expect(() => readSiteSettings(environment)).toThrow(fault)
})

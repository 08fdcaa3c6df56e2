/*
 * Checks the small pure functions behind the site: reading a release's identity, describing the
 * client, and finding a picture's phone variant and size.
 */
import { expect, test } from 'vitest'
import { describeClient } from './client-kind.ts'
import { productShotPhoneVariant, productShotSize } from './product-shots.ts'
import { parseReleaseIdentity } from './release-identity.ts'

const commit = '0123456789abcdef0123456789abcdef01234567'

// A run id of '0' is dropped while its commit still counts. A commit in capitals is refused, as is
// anything that isn't an object with a commit.
test('a release is known by its commit', () => {
  expect(parseReleaseIdentity({ commit, runId: '12' })).toEqual({ commit, runId: '12' })
  expect(parseReleaseIdentity({ commit, runId: '0' })).toEqual({ commit, runId: undefined })
  for (const value of [{ commit: commit.toUpperCase() }, [], null, 'x'])
    expect(parseReleaseIdentity(value)).toBe(undefined)
})

test('an app that doesn’t say what is installed shows its release', () => {
  const app = { isNative: true, platform: 'android', declaredVersion: '1.20.0' }
  // A blank installed version counts as none, so the declared 1.20.0 is shown under another label.
  expect(describeClient({ ...app, installedVersion: ' ' })).toEqual({
    kind: 'android-native',
    label: 'Android app',
    version: '1.20.0',
    versionLabel: 'Client release label',
  })
  expect(describeClient({ ...app, installedVersion: '1.19.0' }).versionLabel).toBe('Installed app version')
})

test('phones get pictures of their own', () => {
  expect([productShotPhoneVariant('maps'), productShotPhoneVariant('phone-home')]).toEqual(['maps-phone', undefined])
  expect(productShotSize('maps-phone').width).toBe(780)
})

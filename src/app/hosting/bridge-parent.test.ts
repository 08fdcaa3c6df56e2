/*
 * Checks which framing page is accepted as the parent, one row for each kind of frame. Each row
 * overrides parts of `framed`, and the expected value is a bare origin, or undefined for a
 * refusal.
 */
import { expect, test } from 'vitest'
import { pickBridgeParentOrigin } from './bridge-parent.ts'

const platform = { domain: 'host.example', sandboxDomain: 'sandbox.example', hostLabel: 'edit' }
/**
 * No referrer and no ancestor here, so a row's own fields alone decide who asks.
 */
const framed = { isTop: false, referrer: '', hostname: 'play.example' }

test.each([
  ['the platform', { referrer: 'http://Edit.host.example/x' }, 'http://edit.host.example'],
  ['a browser that tells ancestors only', { ancestorOrigin: 'https://host.example' }, 'https://host.example'],
  ['anybody, around a sandbox', { referrer: 'https://a.test/', hostname: 'x.sandbox.example' }, 'https://a.test'],
  ['the site of a preview', { referrer: 'https://my.site', hostname: 'a1.preview.my.site' }, 'https://my.site'],
  ['that site’s editor', { referrer: 'https://edit.my.site', hostname: 'a1.preview.my.site' }, 'https://edit.my.site'],
  ['another site', { referrer: 'https://evil.site', hostname: 'a1.preview.my.site' }, undefined],
  ['a name that only ends like the platform', { referrer: 'https://evilhost.example' }, undefined],
  ['another scheme', { referrer: 'ftp://host.example' }, undefined],
  ['nobody, unframed', { isTop: true, referrer: 'https://host.example' }, undefined],
])('%s', (_, framing, origin) => {
  expect(pickBridgeParentOrigin({ ...framed, ...framing }, platform)).toBe(origin)
})

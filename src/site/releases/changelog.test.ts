/*
 * Checks the rules of the changelog on made-up releases, and the real web releases for what a
 * published one must carry. The second test follows the whole path: notes and entries are first
 * cut down to what is out, then merged, and the ids of the result show the order.
 */
import { expect, test } from 'vitest'
import {
  changelogItemId,
  compareVersions,
  formatReleaseDate,
  inOneList,
  publishedEntries,
  publishedNotes,
} from './changelog.ts'
import { releaseNotes } from './release-notes.ts'
import { madeUpEntry, madeUpNote } from '../testing/made-up-releases.ts'
import { webReleases } from './web-releases.ts'

test('versions count by their numbers, and days are the same in every time zone', () => {
  expect(compareVersions('1.10.0', '1.9.3')).toBeGreaterThan(0)
  expect(compareVersions('1.19.0', '1.19.0')).toBe(0)
  expect(formatReleaseDate('2026-11-10')).toBe('November 10, 2026')
  expect(formatReleaseDate('2026-10-07', 'short')).toBe('Oct 7, 2026')
})

test('apps and websites stand in one list, newest first, without what isn’t out', () => {
  const notes = publishedNotes(
    [madeUpNote('1.11.0', '2026-05-09'), madeUpNote('1.9.0', '2026-05-03'), madeUpNote('1.10.0', '2026-05-03')],
    '1.10.0',
  )
  const builtIn = [
    madeUpEntry('a', '2026-05-01'),
    madeUpEntry('b', '2026-05-03'),
    madeUpEntry('c', '2026-05-03'),
    madeUpEntry('draft', '2026-05-08', { status: 'draft' }),
  ]
  // Entries that come with a build may lack `improvements`, so this one has the field taken off.
  const { improvements: _, ...bare } = madeUpEntry('d', '2026-05-04')
  const changes = [{ title: 'Bank', summary: '', audience: 'dm', items: ['Loans', 'Interest'] }]
  const entries = publishedEntries(builtIn, [
    bare,
    { ...bare, id: 'e', changes },
    { ...bare, id: 'a', title: 'Another a' },
    { ...bare, id: 'f', status: 'failed' },
  ])
  // On May 3 the apps come before the website, and c before b because it was added later. Gone are
  // 1.11.0, the draft, the failed f and the second a.
  expect(inOneList(notes, entries).map(changelogItemId)).toEqual([
    'web-e',
    'web-d',
    'android-1.10.0',
    'android-1.9.0',
    'web-c',
    'web-b',
    'web-a',
  ])
  // The first, e, gets its improvements from the items of its changes; d has no changes either and
  // gets an empty list.
  expect(entries.slice(0, 2).map(({ improvements }) => improvements)).toEqual([['Loans', 'Interest'], []])
  expect(entries.at(-1)?.title).toBe('a')
  expect(publishedNotes(releaseNotes, undefined)).toEqual([])
})

test('what is published names its day and its sources', () => {
  for (const { status, date, commit } of webReleases)
    if (status === 'published')
      expect([date, commit]).toEqual([
        expect.stringMatching(/^\d{4}-\d\d-\d\d$/),
        expect.stringMatching(/^[0-9a-f]{40}$/),
      ])
})

/*
 * Makes release notes and release entries for tests, which need to give only what matters to them.
 */
import type { ReleaseNote } from '../releases/release-notes.ts'
import type { ReleaseEntry } from '../releases/web-releases.ts'

export function madeUpNote(version: string, date: string): ReleaseNote {
  return { version, date, summary: `All about ${version}`, features: ['Dice'], improvements: [], fixes: ['A leak'] }
}

/**
 * The fields in more are spread last, so they replace the defaults, even the id and date given
 * before.
 */
export function madeUpEntry(id: string, date: string, more: Partial<ReleaseEntry> = {}): ReleaseEntry {
  const commit = '0123456789abcdef0123456789abcdef01234567'
  const summary = `All about ${id}`
  return { id, status: 'published', date, commit, title: id, summary, improvements: ['Coins'], evidence: [], ...more }
}

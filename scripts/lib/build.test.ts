/*
 * Tests when a build counts as stale and when it may name its commit. The first test hands
 * settings to the stamp directly; the second makes a real repository in a temporary folder, which
 * goes even if an expectation fails.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { sourceStamp } from './build.mjs'
import { ownCommit } from './own-commit.mjs'

test('a changed setting of the build builds anew, and no other setting does', () => {
  // The order differs on purpose: settings are sorted before they are hashed, and PORT lacks the
  // prefix VITE_.
  const built = sourceStamp({ VITE_API_ORIGIN: 'https://a.example', PORT: '1' })
  expect(sourceStamp({ PORT: '2', VITE_API_ORIGIN: 'https://a.example' })).toBe(built)
  expect(sourceStamp({ VITE_API_ORIGIN: 'https://b.example' })).not.toBe(built)
})

test('a build names its commit only while its files are that commit', () => {
  const folder = mkdtempSync(join(tmpdir(), 'coinreckoner-clone-'))
  const git = (...parameters: string[]) =>
    String(execFileSync('git', ['-c', 'user.name=A', '-c', 'user.email=a@example.org', ...parameters], { cwd: folder }))
  try {
    expect(ownCommit(folder, ['src'])).toBe(undefined)
    mkdirSync(join(folder, 'src'))
    writeFileSync(join(folder, 'src/a.ts'), '1')
    git('init', '--quiet')
    git('add', '.')
    git('commit', '--quiet', '--message', 'Begin')
    writeFileSync(join(folder, 'notes'), 'not built')
    expect(ownCommit(folder, ['src'])).toBe(git('rev-parse', 'HEAD').trim())
    // Below the top of a clone, git gives the prefix `src/`, so the folder isn't taken for a clone
    // of its own.
    expect(ownCommit(join(folder, 'src'), ['.'])).toBe(undefined)
    // An untracked file is enough to differ, but only within the paths asked for: `notes` changed
    // nothing.
    writeFileSync(join(folder, 'src/b.ts'), '2')
    expect(ownCommit(folder, ['src'])).toBe(undefined)
  } finally {
    rmSync(folder, { recursive: true })
  }
})

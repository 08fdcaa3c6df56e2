import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { ownCommit } from './own-commit.mjs'
import { assertMayWrite, project, projectNode } from './paths.mjs'
import { runStep } from './run.mjs'
import { Fault } from './script.mjs'

const sources = ['src', 'public', 'tools', 'index.html', 'vite.config.ts', 'package-lock.json', 'package.json']
const environmentFiles = ['.env', '.env.local', '.env.production', '.env.production.local']
const stampFile = resolve(project, 'dist/built-from')

function filesIn(path) {
  try {
    return readdirSync(resolve(project, path), { withFileTypes: true }).flatMap((entry) =>
      entry.isDirectory() ? filesIn(join(path, entry.name)) : [join(path, entry.name)],
    )
  } catch (error) {
    if (error.code === 'ENOTDIR') return [path]
    if (error.code === 'ENOENT') return []
    throw error
  }
}

/** A fingerprint of everything that the build reads. */
export function sourceStamp(environment = process.env) {
  const settings = Object.entries(environment).filter(([name]) => name.startsWith('VITE_'))
  const hash = createHash('sha256').update(JSON.stringify(settings.toSorted()))
  for (const file of [...sources, ...environmentFiles].flatMap((path) => filesIn(path)).toSorted()) {
    if (!/\.test\.tsx?$/.test(file))
      hash
        .update(file)
        .update('\0')
        .update(readFileSync(resolve(project, file)))
  }
  return hash.digest('hex')
}

const writtenAt = (path) => statSync(resolve(project, path), { throwIfNoEntry: false })?.mtimeMs ?? 0

const hour = 3_600_000

/**
 * Pages that are open, and a server that runs, go on asking for the files of the build that they began with. So the next
 * one joins them, and only what earlier builds left goes. Whoever corrects a setting builds twice before the server is
 * restarted, so it stays for an hour. A build writes all of its files within seconds.
 */
function removeEarlierBuilds() {
  const lastBuild = writtenAt('dist/client/index.html') - 60_000
  if (Date.now() - lastBuild < hour) return
  for (const file of filesIn('dist/client')) if (writtenAt(file) < lastBuild) rmSync(resolve(project, file))
}

function builtStamp() {
  try {
    return readFileSync(stampFile, 'utf8')
  } catch (error) {
    if (error.code === 'EACCES') throw error
    return ''
  }
}

/**
 * Packed once here instead of for every visitor: on a phone's connection, scripts take a third of the time. Browsers
 * take Brotli, an eighth smaller, only from secure pages.
 */
function packTexts() {
  for (const file of filesIn('dist/client')) {
    if (!/\.(?:m?js|css|svg|wasm)$/.test(file) || writtenAt(`${file}.gz`) > writtenAt(file)) continue
    const path = resolve(project, file)
    const text = readFileSync(path)
    writeFileSync(`${path}.gz`, gzipSync(text, { level: 9 }))
    // What reads pictures is megabytes, and would take longer than the whole build.
    if (text.length < 1_000_000) writeFileSync(`${path}.br`, brotliCompressSync(text))
  }
}

/**
 * The website tells which commit it was built from. Written at each start: a commit of what was built already changes
 * nothing else.
 */
function writeReleaseIdentity() {
  const file = resolve(project, 'dist/client/assets/release-identity.json')
  const commit = ownCommit(project, [...sources, 'server'])
  try {
    if (commit) writeFileSync(file, JSON.stringify({ commit, runId: process.env.GITHUB_RUN_ID ?? null }))
    else rmSync(file, { force: true })
  } catch {
    // A server may run as a user who only reads the program. What its owner's last start wrote stays.
  }
}

/** The build writes where a file lies into code and addresses as it is: one such letter fails in a hundred lines. */
function assertReadablePath() {
  const letter = /['#?]/.exec(project)?.[0]
  if (letter)
    throw new Fault(
      `Coinreckoner can't be built in ${project}, because of the ${letter}. Move or rename the folder, and try again.`,
    )
}

export async function buildWhatIsStale() {
  const stamp = sourceStamp()
  if (stamp !== builtStamp()) {
    assertMayWrite('dist')
    assertReadablePath()
    console.log('Building the application.')
    removeEarlierBuilds()
    const build = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--emptyOutDir=false']
    await runStep('The build', projectNode(), build)
    packTexts()
    writeFileSync(stampFile, stamp)
  }
  writeReleaseIdentity()
}

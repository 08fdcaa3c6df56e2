import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { project, projectNode } from './paths.mjs'
import { runStep } from './run.mjs'

const sources = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json', 'package.json']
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
function sourceStamp() {
  const hash = createHash('sha256')
  for (const file of sources.flatMap((path) => filesIn(path)).toSorted()) {
    if (!/\.test\.tsx?$/.test(file))
      hash
        .update(file)
        .update('\0')
        .update(readFileSync(resolve(project, file)))
  }
  return hash.digest('hex')
}

function builtStamp() {
  try {
    return readFileSync(stampFile, 'utf8')
  } catch {
    return ''
  }
}

/**
 * Packed once here instead of for every visitor: on a phone's connection, scripts take a third of the time. Browsers
 * take Brotli, an eighth smaller, only from secure pages.
 */
function packTexts() {
  for (const file of filesIn('dist/client')) {
    if (!/\.(?:m?js|css|svg|wasm)$/.test(file)) continue
    const path = resolve(project, file)
    const text = readFileSync(path)
    writeFileSync(`${path}.gz`, gzipSync(text, { level: 9 }))
    // What reads pictures is megabytes, and would take longer than the whole build.
    if (text.length < 1_000_000) writeFileSync(`${path}.br`, brotliCompressSync(text))
  }
}

export async function buildWhatIsStale() {
  const stamp = sourceStamp()
  if (stamp === builtStamp()) return
  console.log('Building the application.')
  await runStep('The build', projectNode(), ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'])
  packTexts()
  writeFileSync(stampFile, stamp)
}

import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const worker = 'notify-sw.js'

/** What screens need of `public/` without a connection, beside the files that the build makes. */
const ownFiles = [
  'favicon.svg',
  'art/property-default.webp',
  'brand/kobold-icon-128.png',
  ...['coins', 'loot', 'page'].map((cue) => `audio/cc0/${cue}.wav`),
  ...['town-loop', 'study-loop', 'mystery-loop', 'fire', 'water', 'crickets', 'dungeon'].map(
    (loop) => `audio/scenes/${loop}.mp3`,
  ),
]

/** What came with the application to play for long. */
const music = ['study', 'town', 'mystery'].map((piece) => `/audio/scenes/${piece}.mp3`)

/**
 * Writes into the service worker what the application consists of. So each build has a worker of its own: browsers find
 * it by themselves, and have it keep the new files.
 */
export function offlineFiles(): Plugin {
  return {
    name: 'offline-files',
    apply: 'build',
    writeBundle({ dir = '' }, bundle) {
      const page = bundle['index.html']
      // Journeys build single modules, too.
      if (page?.type !== 'asset') return
      const made = Object.values(bundle).filter(({ fileName }) => /^assets\/.*(?<!\.woff)$/.test(fileName))
      // The site owner's monitor is of no use to anybody else, nor without a connection.
      const isMonitor = (part: (typeof made)[number]) =>
        part.type === 'chunk' && part.moduleIds.length > 0 && part.moduleIds.every((id) => id.includes('/src/monitor/'))
      const files = [...made.filter((part) => !isMonitor(part)).map(({ fileName }) => fileName), ...ownFiles]
      const hash = createHash('sha256').update(page.source)
      for (const file of files.toSorted()) hash.update(file)
      for (const file of ownFiles) hash.update(readFileSync(join(dir, file)))
      const read = Object.keys(bundle).filter((file) => file.startsWith('ocr/'))
      const build = {
        name: hash.digest('hex').slice(0, 16),
        files: files.map((file) => `/${file}`),
        later: [...read.map((file) => `/${file}`), ...music],
      }
      const path = join(dir, worker)
      const source = readFileSync(path, 'utf8')
      const mark = /(?<=^const build = ).*$/m
      if (!mark.test(source)) this.error(`${worker} has no place for the files of the build any more.`)
      writeFileSync(
        path,
        source.replace(mark, () => JSON.stringify(build)),
      )
    },
  }
}

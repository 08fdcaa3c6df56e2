import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { ambience } from './sounds/ambience.ts'
import { cues } from './sounds/cues.ts'
import { music } from './sounds/music.ts'
import { rate, waveFile } from './sounds/wave-file.ts'

/*
 * Draws the application's sounds sample by sample: `node tools/make-sounds.ts` writes them anew. They are the project's
 * own work and free for any use (CC0). The loops need the program `lame`, which makes them small.
 */

function folder(path: string): URL {
  const url = new URL(`../public/audio/${path}/`, import.meta.url)
  mkdirSync(url, { recursive: true })
  return url
}

const cueFolder = folder('cc0')
for (const [name, samples] of Object.entries(cues)) writeFileSync(new URL(`${name}.wav`, cueFolder), waveFile(samples))

const loopFolder = folder('scenes')
for (const [name, draw] of Object.entries({ ...music, ...ambience })) {
  const loop = draw()
  // The player jumps back inside the file, since an MP3 adds silence at its ends: so the loop goes on for a while.
  const longer = [...loop, ...loop.subarray(0, rate / 2)]
  const file = execFileSync('lame', ['--quiet', '-m', 'm', '-b', '40', '-', '-'], { input: waveFile(longer) })
  writeFileSync(new URL(`${name}.mp3`, loopFolder), file)
}

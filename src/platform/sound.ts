import { clamp } from '#model/base/clamp.ts'

/** Short cues that go with what happens at the table. */
const cues = {
  coins: '/audio/cc0/coins.wav',
  loot: '/audio/cc0/loot.wav',
  page: '/audio/cc0/page.wav',
} as const

export type SoundCue = keyof typeof cues

const defaultVolume = 0.35
const leastPause = 100

let enabled = false
let volume = defaultVolume
let output: { context: AudioContext; gain: GainNode } | undefined
/** Raised by every cue that is asked for: one that is still loading then knows it came too late. */
let plays = 0
let lastStart = Number.NEGATIVE_INFINITY
const decoded = new Map<SoundCue, Promise<AudioBuffer>>()
const playing = new Set<AudioBufferSourceNode>()

export function setSoundSettings(isEnabled: boolean, level: number): void {
  enabled = isEnabled
  volume = Number.isFinite(level) ? clamp(level, 0, 1) : defaultVolume
  if (output) output.gain.gain.value = volume
  if (enabled && volume > 0) return
  plays += 1
  stopAll()
}

/** A page may sound only once its user does something, and a finger counts when it is lifted, unlike a mouse. */
export const soundWakers = ['pointerdown', 'pointerup', 'keydown'] as const

/** Has to be asked for by one of those. */
export async function resumeSoundOutput(): Promise<void> {
  if (!output) {
    const context = new AudioContext()
    const gain = context.createGain()
    gain.gain.value = volume
    gain.connect(context.destination)
    output = { context, gain }
  }
  // Not only when it is suspended: an iPhone interrupts it for a call or a locked screen.
  if (output.context.state !== 'running') await output.context.resume()
}

/** Says whether the cue sounds. `force` is for trying one out while sounds are off. */
export async function playSound(cue: SoundCue, force = false): Promise<boolean> {
  const mayPlay = () => (enabled || force) && volume > 0 && typeof document !== 'undefined' && !document.hidden
  if (!mayPlay()) return false
  try {
    if (force) await resumeSoundOutput()
    if (output?.context.state !== 'running') return false
    const now = performance.now()
    if (!force && now - lastStart < leastPause) return false
    lastStart = now
    plays += 1
    const play = plays
    const buffer = await load(cue, output.context)
    if (play !== plays || !mayPlay() || output.context.state !== 'running') return false
    stopAll()
    const source = output.context.createBufferSource()
    source.buffer = buffer
    source.connect(output.gain)
    source.onended = () => void playing.delete(source)
    playing.add(source)
    source.start()
    return true
  } catch {
    return false
  }
}

function load(cue: SoundCue, context: AudioContext): Promise<AudioBuffer> {
  const known = decoded.get(cue)
  if (known) return known
  const loading = fetch(cues[cue]).then(async (response) => {
    if (!response.ok) throw new Error('Sound unavailable')
    return context.decodeAudioData(await response.arrayBuffer())
  })
  decoded.set(cue, loading)
  // A failure is forgotten, so that the next call tries again.
  loading.catch(() => decoded.delete(cue))
  return loading
}

function stopAll(): void {
  for (const source of playing) source.stop()
  playing.clear()
}

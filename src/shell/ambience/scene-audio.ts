import { clamp } from '#model/base/clamp.ts'
import type { Preferences } from '#platform/preferences/preferences.ts'
import { type Scene, sceneFiles } from './scenes.ts'

export interface SceneAudioOptions extends Pick<
  Preferences,
  'musicEnabled' | 'musicVolume' | 'ambienceEnabled' | 'ambienceVolume' | 'appearance'
> {
  scene: Scene | undefined
}

interface SceneAudioEnvironment {
  /** Nothing where the device has no sound. */
  open: () => AudioContext | undefined
  load: (file: string) => Promise<ArrayBuffer>
  visible: () => boolean
  /** Whether the DM's own playlist plays in another window. */
  isOutplayed: () => Promise<boolean>
  /** Tells the other windows that this one is heard from now on. */
  takeOver: () => void
}

interface SceneAudio {
  configure: (options: SceneAudioOptions) => void
  /** The DM plays music of their own: the scene's gives way to it, and its ambience to another one, if any. */
  setLocalPlayback: (on: boolean, ambience?: string) => void
  /**
   * Browsers let a page sound only after the user touched it. Says whether it now may; `forced` opens the output even
   * though nothing wants to play yet.
   */
  unlock: (forced?: boolean) => Promise<boolean>
  /** Another window is heard: this one is silent until somebody uses it again. */
  giveWay: () => void
  /** Starts what should play, and stops everything while the page is hidden. */
  refresh: () => void
  dispose: () => void
}

interface Layer {
  file: string | undefined
  volume: number
  /** Raised by every start and stop: a sound that was still loading then knows that it came too late. */
  version: number
  loading: boolean
  playing: { source: AudioBufferSourceNode; gain: GainNode } | undefined
}

const mostDecoded = 3
const fadeIn = 0.2
/** How fast a volume glides to another one, as a time constant. */
const glide = 0.08

const silent = (): Layer => ({ file: undefined, volume: 0, version: 0, loading: false, playing: undefined })
const audible = (volume: number) => (Number.isFinite(volume) ? clamp(volume, 0, 1) : 0)

/** Plays the music and the ambience of a scene, each as an endless loop. What fails is silent. */
export function createSceneAudio({ open, load, visible, isOutplayed, takeOver }: SceneAudioEnvironment): SceneAudio {
  const music = silent()
  const ambience = silent()
  const layers = [music, ambience]
  let options: SceneAudioOptions | undefined
  let local: { on: boolean; ambience?: string } = { on: false }
  let context: AudioContext | undefined
  let unlocked = false
  const decoded = new Map<string, Promise<AudioBuffer>>()

  function configure(next: SceneAudioOptions): void {
    options = next
    const files = sceneFiles(next.scene, next.appearance)
    const localAmbience = local.on ? local.ambience : undefined
    setLayer(music, next.musicEnabled && !local.on ? files.music : undefined, next.musicVolume)
    setLayer(ambience, next.ambienceEnabled ? (localAmbience ?? files.ambience) : undefined, next.ambienceVolume)
    refresh()
  }

  function setLayer(layer: Layer, file: string | undefined, volume: number): void {
    const level = audible(volume)
    if (file !== layer.file || level === 0) stop(layer)
    layer.file = file
    layer.volume = level
    if (layer.playing) glideTo(layer.playing.gain, level)
  }

  function glideTo({ gain, context: { currentTime } }: GainNode, level: number): void {
    gain.cancelScheduledValues(currentTime)
    gain.setTargetAtTime(level, currentTime, glide)
  }

  function stop(layer: Layer): void {
    layer.version += 1
    layer.loading = false
    if (!layer.playing) return
    const { source, gain } = layer.playing
    layer.playing = undefined
    // Cut off at once, it would click.
    glideTo(gain, 0)
    source.stop(gain.context.currentTime + 6 * glide)
  }

  function refresh(): void {
    for (const layer of layers) {
      if (!visible()) stop(layer)
      else if (!layer.playing && !layer.loading) void start(layer)
    }
  }

  async function start(layer: Layer): Promise<void> {
    const { file } = layer
    const output = context
    const mayPlay = () => unlocked && output?.state === 'running' && layer.volume > 0 && visible()
    if (!file || !output || !mayPlay()) return
    layer.version += 1
    const mine = layer.version
    layer.loading = true
    try {
      const sound = await decode(file, output)
      const isLeftToOthers = !local.on && (await isOutplayed())
      if (mine === layer.version && mayPlay() && !isLeftToOthers) {
        layer.playing = play(sound, output, layer.volume)
        takeOver()
      }
    } catch {
      // The next refresh tries again.
    }
    if (mine === layer.version) layer.loading = false
  }

  function decode(file: string, output: AudioContext): Promise<AudioBuffer> {
    const known = decoded.get(file)
    if (known) return known
    const sound = load(file).then((bytes) => output.decodeAudioData(bytes))
    decoded.set(file, sound)
    const [oldest] = decoded.keys()
    if (decoded.size > mostDecoded && oldest !== undefined) decoded.delete(oldest)
    sound.catch(() => decoded.get(file) === sound && decoded.delete(file))
    return sound
  }

  async function unlock(forced = false): Promise<boolean> {
    const wanted =
      (options?.musicEnabled && audible(options.musicVolume) > 0) ||
      (options?.ambienceEnabled && audible(options.ambienceVolume) > 0)
    if (!visible() || !(forced || wanted)) return false
    try {
      context ??= open()
      if (!context) return false
      unlocked = true
      if (context.state !== 'running') await context.resume()
      if (context?.state !== 'running') return false
      refresh()
      return true
    } catch {
      unlocked = false
      return false
    }
  }

  return {
    configure,
    setLocalPlayback(on, ambienceFile) {
      local = { on, ambience: ambienceFile }
      if (options) configure(options)
    },
    unlock,
    giveWay() {
      unlocked = false
      layers.forEach(stop)
    },
    refresh,
    dispose() {
      unlocked = false
      layers.forEach(stop)
      decoded.clear()
      context?.close().catch(() => {})
      context = undefined
    },
  }
}

/**
 * An MP3 adds a little silence at both ends. So a loop's file holds a whole number of seconds and goes on for half a
 * second more: any stretch inside it of whole seconds joins up with itself.
 */
function play(sound: AudioBuffer, output: AudioContext, volume: number): Layer['playing'] {
  const gain = output.createGain()
  gain.gain.setValueAtTime(0, output.currentTime)
  gain.gain.linearRampToValueAtTime(volume, output.currentTime + fadeIn)
  gain.connect(output.destination)
  const source = output.createBufferSource()
  source.buffer = sound
  source.loop = true
  source.loopStart = 0.2
  source.loopEnd = source.loopStart + Math.floor(sound.duration - source.loopStart)
  source.connect(gain)
  source.addEventListener('ended', () => gain.disconnect())
  source.start(0, source.loopStart)
  return { source, gain }
}

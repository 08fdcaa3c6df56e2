import { sceneAudio } from '#shell/ambience/device-scene-audio.ts'
import { sceneAudioFiles } from '#shell/ambience/scenes.ts'
import { canUseLocalAudio } from '../library/can-use-local-audio.ts'
import { localAudioStore } from '../library/local-audio-store.ts'
import { type AudioOutput, PlaylistPlayer } from './playlist-player.ts'

/** An iPhone leaves an element's volume to its keys: there the sound goes through a gain of its own. */
const gains = new WeakMap<AudioOutput, GainNode>()
let context: AudioContext | undefined

function openOutput(): AudioOutput {
  const output = new Audio()
  output.preload = 'metadata'
  output.volume = 0.5
  if (output.volume === 1) gains.set(output, gainOf(output))
  return output
}

function gainOf(output: HTMLAudioElement): GainNode {
  context ??= new AudioContext()
  const resume = () => void context?.resume().catch(() => {})
  // Calls and other music may have put it to sleep since.
  output.addEventListener('play', resume)
  resume()
  const gain = context.createGain()
  context.createMediaElementSource(output).connect(gain).connect(context.destination)
  return gain
}

/** Once it was played, a piece is on the device (`public/notify-sw.js`). */
async function addressOfPiece(name: string): Promise<string> {
  const address = `/audio/scenes/${name}.mp3`
  // Only secure pages keep files.
  const kept = await window.caches?.match(address).catch(() => undefined)
  return kept ? URL.createObjectURL(await kept.blob()) : address
}

/** The one player of this page. */
export const playlistPlayer = new PlaylistPlayer({
  open: openOutput,
  setVolume(output, volume) {
    const gain = gains.get(output)
    if (gain) gain.gain.value = volume
    else output.volume = volume
  },
  source: async ({ id, bundled }) =>
    bundled ? addressOfPiece(bundled) : URL.createObjectURL(await localAudioStore().file(id)),
  revoke(address) {
    if (address.startsWith('blob:')) URL.revokeObjectURL(address)
  },
  own: (active, ambience) => sceneAudio.setLocalPlayback(active, ambience && sceneAudioFiles[ambience]),
  allowed: canUseLocalAudio,
  visible: () => !document.hidden,
})

import { createStore } from '#platform/store.ts'
import type { AudioLibrary, AudioPlaylist, AudioTrack } from '../library/audio-library.ts'
import { PlaylistRound } from './playlist-round.ts'

export interface PlayerState {
  status: 'stopped' | 'loading' | 'playing' | 'paused'
  playlistId?: string
  trackId?: string
  /** Why it stopped, or went on without a piece, if that needs telling. */
  error: string
}

/** As much of an audio element as is used. */
export type AudioOutput = Pick<
  HTMLAudioElement,
  | 'src'
  | 'volume'
  | 'paused'
  | 'ended'
  | 'error'
  | 'play'
  | 'pause'
  | 'load'
  | 'removeAttribute'
  | 'onended'
  | 'onerror'
  | 'onpause'
  | 'onplay'
>

interface PlayerEnvironment {
  open: () => AudioOutput
  setVolume: (output: AudioOutput, volume: number) => void
  /** The address that a track plays from. */
  source: (track: AudioTrack) => Promise<string>
  /** Releases an address that was made for one playing. */
  revoke: (address: string) => void
  /** Whether the scenes' music has to be silent, and the ambience that takes the place of theirs. */
  own: (active: boolean, ambience?: Exclude<AudioLibrary['ambience'], 'scene'>) => void
  allowed: () => boolean
  visible: () => boolean
  /** From 0 up to 1. */
  random?: () => number
}

const playerAtRest: PlayerState = { status: 'stopped', error: '' }

/** Plays the library's playlists through one output. */
export class PlaylistPlayer {
  readonly #env: PlayerEnvironment
  readonly #state = createStore(playerAtRest)
  #library: AudioLibrary | undefined
  #scene = ''
  #volume = 0
  #output: AudioOutput | undefined
  #address: string | undefined
  /** Raised by whatever begins or ends playing: what was still on its way then knows that it came too late. */
  #turn = 0
  readonly #round = new PlaylistRound()
  /** What couldn't play since a piece was last heard to its end: without a sound output, each begins and then fails. */
  readonly #faulty = new Set<string>()
  /** Whether the DM chose this very piece: where it can't play, no other one does. */
  #isChosen = false

  constructor(environment: PlayerEnvironment) {
    this.#env = environment
  }

  readonly subscribe = this.#state.subscribe
  readonly getSnapshot = this.#state.read

  /** Takes over a changed library, and the scene of the open screen, which may bring another playlist. */
  configure(library: AudioLibrary, scene = this.#scene): void {
    const { status, playlistId, trackId } = this.getSnapshot()
    const isOtherVolume = library.volume !== this.#library?.volume
    this.#library = library
    if (!this.#env.allowed() || (trackId !== undefined && !findTrack(library, playlistId, trackId))) {
      this.stop()
      return
    }
    // What is being tried out on the slider stays.
    if (isOtherVolume) this.setVolume(library.volume)
    if (status !== 'stopped') this.#own(true)
    if (scene === this.#scene) return
    this.#scene = scene
    const assigned = library.assignments[scene as keyof AudioLibrary['assignments']]
    if (library.followScenes && status === 'playing' && assigned !== undefined && assigned !== playlistId)
      void this.play(assigned)
  }

  /** Lets a volume be heard, whether or not the library keeps it. */
  setVolume(volume: number): void {
    this.#volume = volume
    if (this.#output) this.#env.setVolume(this.#output, volume)
  }

  async play(playlistId: string, wantedTrack?: string, continuing = false, told = ''): Promise<void> {
    const library = this.#library
    if (!this.#mayPlay() || !library) {
      this.stop()
      return
    }
    const trackId = wantedTrack ?? findPlaylist(library, playlistId)?.tracks[0]
    const track = findTrack(library, playlistId, trackId)
    if (!track) {
      this.stop('This playlist has no audio. Add a track first.')
      return
    }
    const now = this.getSnapshot()
    const isHeld = now.status === 'paused' && now.playlistId === playlistId && now.trackId === track.id
    if (isHeld && this.#output && this.#address !== undefined) {
      this.#turn += 1
      await this.#sound(this.#output, 'Playback could not resume. Press Play to try again.')
      return
    }
    if (!continuing) this.#beginRound()
    // Pressed once more while it loads, it is what it was.
    if (now.playlistId !== playlistId || now.trackId !== track.id)
      this.#isChosen = !continuing && wantedTrack !== undefined
    this.#round.hear(track.id)
    this.#release()
    this.#state.write({ status: 'loading', playlistId, trackId: track.id, error: told })
    this.#own(true)
    const output = (this.#output ??= this.#openOutput())
    await this.#load(track, output)
  }

  /** An iPhone lets an output sound from then on if it first plays in the very press, before there is a source. */
  #openOutput(): AudioOutput {
    const output = this.#env.open()
    this.#env.setVolume(output, this.#volume)
    output.play().catch(() => {})
    return output
  }

  async #load(track: AudioTrack, output: AudioOutput): Promise<void> {
    const turn = this.#turn
    try {
      const address = await this.#env.source(track)
      if (turn !== this.#turn || !this.#mayPlay()) {
        this.#env.revoke(address)
        if (turn === this.#turn) this.stop()
        return
      }
      this.#address = address
      output.src = address
    } catch (error) {
      const sentence = error instanceof Error && /missing|read/.test(error.message) ? error.message : startFault
      if (turn === this.#turn) void this.#passOver(sentence)
      return
    }
    await this.#sound(output, startFault, this.getSnapshot().error)
  }

  async #sound(output: AudioOutput, fault: string, told = ''): Promise<void> {
    const turn = this.#turn
    const state = this.getSnapshot()
    this.#state.write({ ...state, status: 'loading', error: told })
    this.#listen(output)
    try {
      await output.play()
      if (turn !== this.#turn) return
      if (!this.#mayPlay()) return this.stop()
      this.#state.write({ ...state, status: 'playing', error: told })
    } catch (error) {
      if (turn !== this.#turn) return
      // It tells so before the element does.
      const isFaulty = error instanceof Error && error.name === 'NotSupportedError'
      if (isFaulty) void this.#passOver(outputFault(output, this.#address))
      else this.stop(fault)
    }
  }

  #listen(output: AudioOutput): void {
    const turn = this.#turn
    const is = (status: PlayerState['status']) => this.getSnapshot().status === status
    output.onended = () => {
      if (turn === this.#turn && is('playing')) void this.next(true)
    }
    output.onerror = () => {
      if (turn === this.#turn) void this.#passOver(outputFault(output, this.#address))
    }
    // Keyboards and headphones have keys that pause and play the element itself.
    output.onpause = () => {
      if (output.paused && !output.ended && is('playing')) this.pause()
    }
    output.onplay = () => {
      const { playlistId, trackId } = this.getSnapshot()
      if (output.paused || !is('paused') || playlistId === undefined) return
      if (this.#env.visible()) void this.play(playlistId, trackId)
      else output.pause()
    }
  }

  /** Holds the place. */
  pause(): void {
    const state = this.getSnapshot()
    if (state.status === 'loading') {
      this.#release()
      this.#own(false)
      this.#state.write({ ...state, status: 'stopped' })
    } else if (state.status === 'playing') {
      this.#turn += 1
      this.#output?.pause()
      this.#state.write({ ...state, status: 'paused' })
    }
  }

  /** One file that can't play doesn't end the music of an evening: the next piece plays, unless none can. */
  async #passOver(fault: string): Promise<void> {
    if (this.#isChosen) return this.stop(fault)
    const { playlistId, trackId = '' } = this.getSnapshot()
    const track = this.#library && findTrack(this.#library, playlistId, trackId)
    this.#faulty.add(trackId)
    await this.next(true, track && { fault, told: `“${track.title}” was left out. ${fault}` })
  }

  /** `auto`: the track ended by itself, or has a fault. */
  async next(auto = false, { fault = '', told = '' } = {}): Promise<void> {
    if (fault === '') this.#faulty.clear()
    const { playlistId = '', trackId = '' } = this.getSnapshot()
    const all = (this.#library && findPlaylist(this.#library, playlistId)?.tracks) ?? []
    const tracks = all.filter((id) => id === trackId || !this.#faulty.has(id))
    const { shuffle = false, repeat = false } = this.#library ?? {}
    const { random = Math.random } = this.#env
    const following = this.#round.after(trackId, tracks, auto, { shuffle, repeat, random })
    if (following === undefined || this.#faulty.has(following)) this.stop(fault)
    else await this.play(playlistId, following, true, told)
  }

  #beginRound(): void {
    this.#round.begin()
    this.#faulty.clear()
  }

  stop(error = ''): void {
    this.#beginRound()
    this.#release()
    this.#own(false)
    this.#state.write({ status: 'stopped', error })
  }

  /** Whoever leaves the page to itself hears nothing of it, and plays on by hand. */
  visibility(): void {
    if (!this.#env.visible()) this.pause()
  }

  dispose(): void {
    this.stop()
    this.#output = undefined
    this.#library = undefined
    this.#scene = ''
  }

  #release(): void {
    this.#turn += 1
    const output = this.#output
    if (output) {
      output.pause()
      output.onended = output.onerror = output.onpause = output.onplay = null
      output.removeAttribute('src')
      output.load()
    }
    if (this.#address !== undefined) this.#env.revoke(this.#address)
    this.#address = undefined
  }

  #mayPlay(): boolean {
    return this.#env.allowed() && this.#env.visible()
  }

  #own(active: boolean): void {
    const ambience = active ? this.#library?.ambience : undefined
    if (ambience === undefined || ambience === 'scene') this.#env.own(active)
    else this.#env.own(active, ambience)
  }
}

const formatFault = 'This file could not play on this device. Try another audio format.'
const lineFault = 'This piece needs a connection. Press Play once there is one.'
const startFault = 'Audio could not start. Check the file and device volume, then press Play.'

function outputFault({ error }: AudioOutput, address = ''): string {
  if (address.startsWith('blob:')) return formatFault
  // Our own pieces can be decoded (3) everywhere: in Firefox, this is a device without anything to play through.
  return error?.code === 3 ? startFault : lineFault
}

function findPlaylist(library: AudioLibrary, id: string | undefined): AudioPlaylist | undefined {
  return library.playlists.find((playlist) => playlist.id === id)
}

function findTrack(library: AudioLibrary, playlistId: string | undefined, id?: string): AudioTrack | undefined {
  if (id === undefined || !findPlaylist(library, playlistId)?.tracks.includes(id)) return undefined
  return library.tracks.find((track) => track.id === id)
}

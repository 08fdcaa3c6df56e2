import { useSyncExternalStore } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { createStore } from '#platform/store.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import type { AudioLibrary } from './library/audio-library.ts'
import { canUseLocalAudio } from './library/can-use-local-audio.ts'
import { type AudioChange, type AudioDetails, localAudioStore } from './library/local-audio-store.ts'
import { playlistPlayer } from './player/device-player.ts'
import type { PlayerState } from './player/playlist-player.ts'

interface LocalAudioState {
  library?: AudioLibrary
  loading: boolean
  error: string
}

const atRest: LocalAudioState = { loading: false, error: '' }
const state = createStore(atRest)
/** Raised by every load and every clearing: what was still under way then is shown no more. */
let generation = 0

async function load(): Promise<void> {
  generation += 1
  const mine = generation
  state.write({ ...state.read(), loading: true, error: '' })
  try {
    const library = await localAudioStore().read()
    if (mine === generation) publish(library)
  } catch (error) {
    if (mine !== generation) return
    state.write({ ...state.read(), loading: false, error: failureText(error, 'Audio storage is unavailable.') })
  }
}

function publish(library: AudioLibrary): void {
  state.write({ library, loading: false, error: '' })
  playlistPlayer.configure(library)
}

async function keep(change: () => Promise<AudioLibrary>): Promise<void> {
  const mine = generation
  const library = await change()
  broadcastWorkspaceEvent('music')
  if (mine === generation) publish(library)
}

/** Shows what another window changed. What can't be read now is told with the next change. */
async function refresh(): Promise<void> {
  if (!state.read().library) return
  const mine = generation
  const library = await localAudioStore()
    .read()
    .catch(() => undefined)
  if (library && mine === generation) publish(library)
}

/** Nothing of it stays in memory once somebody else may be here; the player stops with it. */
function clearMemory(): void {
  generation += 1
  playlistPlayer.dispose()
  state.write(atRest)
}

/** Has the library at hand for whoever may use it, and for nobody else. */
function follow(): void {
  const { library, loading } = state.read()
  if (!canUseLocalAudio()) clearMemory()
  else if (!library && !loading) void load()
}

/** The library as the screens see it. */
export const localAudio = {
  subscribe: state.subscribe,
  getSnapshot: state.read,
  load,
  save: (change: AudioChange): Promise<void> => keep(() => localAudioStore().change(change)),
  import: (file: File, details: AudioDetails, playlistId: string): Promise<void> =>
    keep(() => localAudioStore().import(file, details, playlistId)),
  refresh,
  clearMemory,
  follow,
}

export function useLocalAudio(): LocalAudioState {
  return useSyncExternalStore(localAudio.subscribe, localAudio.getSnapshot)
}

export function usePlayer(): PlayerState {
  return useSyncExternalStore(playlistPlayer.subscribe, playlistPlayer.getSnapshot)
}

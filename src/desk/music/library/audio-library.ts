import { parseUrl } from '#contract/parse-url.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { Scene } from '#shell/ambience/scenes.ts'

export const audioLicenses = ['CC0-1.0', 'CC-BY-4.0', 'Original work', 'Permission / other license'] as const

/** The scenes that can have a playlist of their own, as the music screen names them. */
export const menuSceneLabels = {
  tavern: 'Tavern / characters',
  'market-street': 'Market',
  'village-square': 'Village / campaign',
  blacksmith: 'Blacksmith / catalog',
  'ancient-library': 'Library / journal',
  'throne-room': 'Throne room / bank',
  'mage-tower-study': 'Mage tower / settings',
  'dungeon-corridor': 'Dungeon / encounters',
} as const satisfies Record<Scene, string>

const audioAmbiences = ['scene', 'fire', 'water', 'crickets', 'dungeon'] as const

const bundledTracks = ['town', 'study', 'mystery'] as const

export interface AudioTrack {
  id: string
  title: string
  creator: string
  /** Where the work comes from: an HTTPS address, or nothing. */
  source: string
  license: (typeof audioLicenses)[number]
  notes: string
  bytes: number
  /** It came with the application, and takes no room on the device. */
  bundled?: (typeof bundledTracks)[number]
}

export interface AudioPlaylist {
  id: string
  name: string
  /** Ids of tracks, in the order in which they play. */
  tracks: string[]
}

/** The music that the DM keeps on this device; the files lie beside it. */
export interface AudioLibrary {
  version: 1
  tracks: AudioTrack[]
  playlists: AudioPlaylist[]
  /** The playlist that a scene switches to. */
  assignments: Partial<Record<Scene, string>>
  /** From 0 to 1. */
  volume: number
  shuffle: boolean
  repeat: boolean
  followScenes: boolean
  ambience: (typeof audioAmbiences)[number]
}

export const mostPlaylists = 50
const mostTracks = 200
export const largestFile = 50 * 1024 * 1024
export const mostImported = 200 * 1024 * 1024

/** The room that the DM's own files take; what came with the application takes none. */
export function importedBytes({ tracks }: AudioLibrary): number {
  return tracks.reduce((sum, { bundled, bytes }) => sum + (bundled ? 0 : bytes), 0)
}

/** The address of a work's page as it is kept. */
export function normalizeAudioSource(text: string): string {
  const trimmed = text.trim()
  if (trimmed === '') return ''
  const url = trimmed.length <= 1000 && parseUrl(trimmed)
  if (!url || url.protocol !== 'https:' || url.username || url.password)
    refuse('Use an HTTPS source link without credentials.')
  return url.href
}

const isText = (value: unknown, most: number): value is string => typeof value === 'string' && value.length <= most
const isName = (value: unknown, most: number) => isText(value, most) && value.trim() !== ''
const isId = (value: unknown) => isText(value, 100) && value !== ''
const isAmong = (value: unknown, list: readonly unknown[]) => list.includes(value)

/** Gives back a library that keeps all the rules; anything else is refused, so that nothing is built on it. */
export function validateAudioLibrary(value: unknown): AudioLibrary {
  const library = value as AudioLibrary
  must(
    library?.version === 1 &&
      isList(library.tracks, mostTracks) &&
      isList(library.playlists, mostPlaylists) &&
      typeof library.assignments === 'object' &&
      library.assignments !== null &&
      !Array.isArray(library.assignments),
    'Saved audio library is unreadable. Your files have not been changed.',
  )
  const trackIds = new Set<string>()
  for (const track of library.tracks) {
    must(
      isTrack(track) && !trackIds.has(track.id),
      'Saved audio track is unreadable. Your files have not been changed.',
    )
    must(normalizeAudioSource(track.source) === track.source, 'Saved audio source is invalid.')
    trackIds.add(track.id)
  }
  const playlistIds = new Set<string>()
  for (const playlist of library.playlists) {
    must(
      isPlaylist(playlist, trackIds) && !playlistIds.has(playlist.id),
      'Saved playlist is unreadable. Your files have not been changed.',
    )
    playlistIds.add(playlist.id)
  }
  must(
    hasSettings(library, playlistIds) && importedBytes(library) <= mostImported,
    'Saved audio settings are unreadable. Your files have not been changed.',
  )
  return library
}

const isList = (value: unknown, most: number) => Array.isArray(value) && value.length <= most

function isTrack(track: AudioTrack | null): track is AudioTrack {
  return (
    isId(track?.id) &&
    isName(track?.title, 160) &&
    isName(track?.creator, 160) &&
    isText(track?.source, 1000) &&
    isText(track.notes, 2000) &&
    isAmong(track.license, audioLicenses) &&
    Number.isSafeInteger(track.bytes) &&
    track.bytes >= 1 &&
    track.bytes <= largestFile &&
    isAmong(track.bundled, [undefined, ...bundledTracks])
  )
}

function isPlaylist(playlist: AudioPlaylist | null, trackIds: ReadonlySet<string>): playlist is AudioPlaylist {
  return (
    isId(playlist?.id) &&
    isName(playlist?.name, 80) &&
    playlist !== null &&
    isList(playlist.tracks, mostTracks) &&
    new Set(playlist.tracks).size === playlist.tracks.length &&
    playlist.tracks.every((id) => trackIds.has(id))
  )
}

function hasSettings(library: AudioLibrary, playlistIds: ReadonlySet<string>): boolean {
  const { assignments, volume, shuffle, repeat, followScenes, ambience } = library
  return (
    Object.entries(assignments).every(([scene, id]) => Object.hasOwn(menuSceneLabels, scene) && playlistIds.has(id)) &&
    Number.isFinite(volume) &&
    volume >= 0 &&
    volume <= 1 &&
    [shuffle, repeat, followScenes].every((choice) => typeof choice === 'boolean') &&
    isAmong(ambience, audioAmbiences)
  )
}

const composed = {
  creator: 'Brandon Morris and remaxim',
  source: 'https://github.com/flareteam/flare-game',
  license: 'Permission / other license',
  notes:
    'CC BY-SA 3.0 or later: https://creativecommons.org/licenses/by-sa/3.0/ ' +
    'Full-length MP3 conversion, metadata removed, 60 ms edge fades.',
} as const

/** What a device has that never saved a library. */
export function defaultAudioLibrary(): AudioLibrary {
  return {
    version: 1,
    tracks: [
      { id: 'town', title: 'Town Theme', ...composed, bytes: 2_469_744, bundled: 'town' },
      { id: 'study', title: 'Overworld Theme', ...composed, bytes: 2_665_008, bundled: 'study' },
      { id: 'mystery', title: 'Battle Theme', ...composed, bytes: 2_461_104, bundled: 'mystery' },
    ],
    playlists: [
      { id: 'exploration', name: 'Exploration', tracks: ['town', 'study'] },
      { id: 'combat', name: 'Combat', tracks: ['mystery'] },
      { id: 'tavern', name: 'Tavern', tracks: ['town'] },
    ],
    assignments: {},
    volume: 0.4,
    shuffle: false,
    repeat: true,
    followScenes: false,
    ambience: 'scene',
  }
}

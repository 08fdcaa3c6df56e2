/*
 * Finds the scene for a screen's address, and the sound files for that scene. `sceneForPath` looks
 * the address up in a map built once from the table of scenes, and its result goes into
 * `sceneFiles` together with the appearance. No scene leads to no files, which is how a screen
 * stays silent.
 */
import type { Appearance } from '#platform/preferences/theme-presets.ts'

/** Loops that lie under a scene: music, and what could be heard there. */
export const sceneAudioFiles = {
  town: '/audio/scenes/town-loop.mp3',
  study: '/audio/scenes/study-loop.mp3',
  mystery: '/audio/scenes/mystery-loop.mp3',
  fire: '/audio/scenes/fire.mp3',
  water: '/audio/scenes/water.mp3',
  crickets: '/audio/scenes/crickets.mp3',
  dungeon: '/audio/scenes/dungeon.mp3',
} as const

interface SceneSetting {
  music: keyof typeof sceneAudioFiles
  /** Outdoors it depends on whether it is day or night there. */
  ambience: keyof typeof sceneAudioFiles | 'outdoors'
  paths: readonly string[]
}

/** Where the screens are set. */
const scenes = {
  'market-street': { music: 'town', ambience: 'outdoors', paths: ['/market', '/features/economy', '/features/shops'] },
  'village-square': { music: 'town', ambience: 'outdoors', paths: ['/share', '/features/properties'] },
  tavern: { music: 'town', ambience: 'fire', paths: ['/characters', '/party', '/features/downtime'] },
  blacksmith: { music: 'town', ambience: 'fire', paths: ['/catalog'] },
  'ancient-library': {
    music: 'study',
    ambience: 'fire',
    paths: ['/books', '/library', '/features/reports', '/features/journal'],
  },
  'throne-room': {
    music: 'study',
    ambience: 'fire',
    paths: ['/features/bank', '/features/finances', '/features/financial'],
  },
  'mage-tower-study': { music: 'mystery', ambience: 'dungeon', paths: ['/settings', '/features/review'] },
  'dungeon-corridor': { music: 'mystery', ambience: 'dungeon', paths: ['/encounters'] },
} satisfies Record<string, SceneSetting>

export type Scene = keyof typeof scenes

/**
 * Turns the table round, from path to scene. A path listed under two scenes would go to the later
 * one.
 */
const sceneOfPath = new Map(
  (Object.keys(scenes) as Scene[]).flatMap((scene) => scenes[scene].paths.map((path) => [path, scene])),
)

/** Screens outside these have no scene, and are silent. */
export function sceneForPath(path: string): Scene | undefined {
  // Only these two take whatever follows the slash; other addresses must match a listed path
  // exactly, so '/market/a1' would have no scene.
  if (path.startsWith('/shop/')) return 'market-street'
  if (path.startsWith('/book/')) return 'ancient-library'
  return sceneOfPath.get(path)
}

interface SceneFiles {
  music?: string
  ambience?: string
}

export function sceneFiles(scene: Scene | undefined, appearance: Appearance): SceneFiles {
  if (!scene) return {}
  const { music, ambience }: SceneSetting = scenes[scene]
  // Light stands for day. So 'market-street' gives the town with water when light and with
  // crickets otherwise, while 'tavern' has its fire in both.
  const outdoors = appearance === 'light' ? 'water' : 'crickets'
  return { music: sceneAudioFiles[music], ambience: sceneAudioFiles[ambience === 'outdoors' ? outdoors : ambience] }
}

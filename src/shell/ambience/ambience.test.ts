/*
 * Checks which scene an address gets, and what scene audio plays on a faked output. `audio` builds
 * a player whose loads hang until `settle` releases them, so a test can change the settings while
 * a sound is still on its way. Started sounds go into `playing`, from which `heard` reads file and
 * level, and `loaded` keeps the order of the fetches. A stop shows in `heard` at once, but a start
 * needs a `settle` first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createSceneAudio, type SceneAudioOptions } from './scene-audio.ts'
import { sceneFiles, sceneForPath } from './scenes.ts'

test.each([
  ['/market', 'market-street'],
  ['/shop/a1', 'market-street'],
  ['/book/a1', 'ancient-library'],
  ['/features/bank', 'throne-room'],
  ['/maps', undefined],
])('%s is set in the %s', (path, scene) => expect(sceneForPath(path)).toBe(scene))

interface PlayedSound {
  buffer: { file: string }
  gain: { level: number }
}

const playing = new Set<PlayedSound>()
const heard = () => Object.fromEntries(Array.from(playing, ({ buffer, gain }) => [buffer.file, gain.level]))
const loaded: string[] = []
let arrive: (() => void)[] = []
let hidden = false
let isOutplayed = false
let takeovers = 0

/** As much of the device's output as the scenes use. */
function fakeContext() {
  const context = {
    state: 'suspended',
    currentTime: 0,
    resume: async () => void (context.state = 'running'),
    decodeAudioData: async (file: string) => ({ file, duration: 10.5 }),
    createGain() {
      // Each level change takes effect at once: when a sound starts, the ramp's end overwrites the
      // 0 set before it, so 0.2 is heard without waiting.
      const setLevel = (level: number) => void (node.level = level)
      const gain = { cancelScheduledValues() {}, setValueAtTime: setLevel, linearRampToValueAtTime: setLevel }
      const node = { level: 0, context, gain: { ...gain, setTargetAtTime: setLevel }, connect() {} }
      return node
    },
    createBufferSource() {
      const sound: PlayedSound = { buffer: { file: '' }, gain: { level: 0 } }
      return Object.assign(sound, {
        // The sound keeps the node itself, not its level, so a later glide shows up in `heard`.
        connect: (gain: PlayedSound['gain']) => void (sound.gain = gain),
        addEventListener() {},
        start: () => playing.add(sound),
        stop: () => playing.delete(sound),
      })
    },
  }
  return context as unknown as AudioContext
}

const open = vi.fn(fakeContext)
const audio = () =>
  createSceneAudio({
    open,
    visible: () => !hidden,
    isOutplayed: async () => isOutplayed,
    takeOver: () => void (takeovers += 1),
    load(file) {
      // '/audio/scenes/town-loop.mp3' becomes 'town', which then stands in for the bytes and comes
      // out of decoding as the buffer's `file`.
      const name = file.replace(/.*\/|(-loop)?\.mp3/g, '')
      loaded.push(name)
      return new Promise((give) => arrive.push(() => give(name as unknown as ArrayBuffer)))
    },
  })

/** Everything that was asked for has come. */
async function settle() {
  // The list is emptied first, so a load asked for from here on waits for the next call. The timer
  // lets the promises between a load and its start run out.
  for (const give of arrive.splice(0)) give()
  await new Promise((done) => setTimeout(done))
}

const on: SceneAudioOptions = {
  musicEnabled: true,
  musicVolume: 0.2,
  ambienceEnabled: true,
  ambienceVolume: 0.1,
  appearance: 'dark',
  scene: 'market-street',
}

beforeEach(() => {
  playing.clear()
  loaded.length = 0
  arrive = []
  hidden = isOutplayed = false
  takeovers = 0
  open.mockClear()
})

test('with all sound off, nothing is opened or fetched', async () => {
  const scene = audio()
  // One is switched off, the other is on at volume 0: neither counts as wanted.
  scene.configure({ ...on, musicEnabled: false, ambienceVolume: 0 })
  expect(await scene.unlock()).toBe(false)
  expect(open).not.toHaveBeenCalled()
  expect(loaded).toEqual([])
})

test('each scene brings its sounds, and those that stay play on', async () => {
  const scene = audio()
  scene.configure(on)
  expect(loaded).toEqual([])
  expect(await scene.unlock()).toBe(true)
  await settle()
  expect(heard()).toEqual({ town: 0.2, crickets: 0.1 })
  scene.configure({ ...on, appearance: 'light' })
  await settle()
  expect(heard()).toEqual({ town: 0.2, water: 0.1 })
  scene.configure({ ...on, scene: 'blacksmith', musicVolume: 0.5 })
  await settle()
  expect(heard()).toEqual({ town: 0.5, fire: 0.1 })
  scene.configure({ ...on, scene: undefined })
  expect(heard()).toEqual({})
  expect(loaded).toEqual(['town', 'crickets', 'water', 'fire'])
  // The fourth sound took the place of the first.
  scene.configure({ ...on, appearance: 'light' })
  await settle()
  // The water was still decoded, so only the town is fetched again.
  expect(loaded.slice(4)).toEqual(['town'])
})

test('a sound that comes too late is not played', async () => {
  const scene = audio()
  scene.configure(on)
  await scene.unlock()
  scene.configure({ ...on, scene: 'ancient-library', musicVolume: 0.3 })
  // Town, crickets and fire are all given up while they load. Study keeps its one load and starts
  // at the volume set last, 0.4 instead of 0.3.
  scene.configure({ ...on, scene: 'ancient-library', musicVolume: 0.4, ambienceEnabled: false })
  await settle()
  expect(heard()).toEqual({ study: 0.4 })
  hidden = true
  scene.refresh()
  expect(heard()).toEqual({})
  hidden = false
  scene.refresh()
  await settle()
  expect(heard()).toEqual({ study: 0.4 })
})

test("the scene's music gives way to the DM's own", async () => {
  const scene = audio()
  scene.configure(on)
  await scene.unlock()
  await settle()
  scene.setLocalPlayback(true)
  // The crickets play on because no other ambience was named.
  expect(heard()).toEqual({ crickets: 0.1 })
  scene.setLocalPlayback(true, sceneFiles('tavern', 'dark').ambience)
  await settle()
  expect(heard()).toEqual({ fire: 0.1 })
  scene.setLocalPlayback(false)
  await settle()
  expect(heard()).toEqual({ town: 0.2, crickets: 0.1 })
})

test('of several windows, the one in use is heard, and none while the DM’s playlist plays in another', async () => {
  const scene = audio()
  // With only the music left, a start adds exactly one to `takeovers`.
  scene.configure({ ...on, ambienceEnabled: false })
  await scene.unlock()
  await settle()
  expect([heard(), takeovers]).toEqual([{ town: 0.2 }, 1])
  scene.giveWay()
  // After giving way, a refresh starts nothing: that takes another `unlock`.
  scene.refresh()
  await settle()
  expect(heard()).toEqual({})
  isOutplayed = true
  await scene.unlock()
  await settle()
  // This `unlock` did try the town again, but found it outplayed before taking over, so the count
  // stays at 1.
  expect([heard(), takeovers]).toEqual([{}, 1])
  isOutplayed = false
  await scene.unlock()
  await settle()
  expect([heard(), takeovers]).toEqual([{ town: 0.2 }, 2])
})

/*
 * Runs `PlaylistPlayer` on a fake device where file lookups and starts of the output stay pending
 * until a test ends them, so that late and crossed arrivals can be played through. The tests
 * configure a small library, press something, let the waits end, and compare the player's snapshot
 * with what the fake output sounds, which addresses are still unrevoked and what was last passed
 * to `own`. One test holds random presses against a simple model; the others follow fixed cases.
 */
import { expect, test } from 'vitest'
import { Chance } from '#model/testing/random/chance.ts'
import { type AudioLibrary, defaultAudioLibrary } from '../library/audio-library.ts'
import { type AudioOutput, PlaylistPlayer, type PlayerState } from './playlist-player.ts'

/** A device whose files and whose output take their time. */
function slowDevice() {
  const outputs: AudioOutput[] = []
  const addresses = new Map<string, string>()
  // What is pending, oldest first. An entry is to be ended once: `end` takes it out of the list
  // and then settles its promise.
  const underWay: { what: string; end: (fault?: Error) => void }[] = []
  const device = { allowed: true, visible: true, draw: 0, owned: [] as unknown[], outputs, addresses, underWay }

  function wait(what: string): Promise<void> {
    return new Promise((done, fail) => {
      const end = (fault?: Error) => {
        underWay.splice(underWay.indexOf(entry), 1)
        if (fault) fail(fault)
        else done()
      }
      const entry = { what, end }
      underWay.push(entry)
    })
  }

  function open(): AudioOutput {
    // As in a browser, `pause` and `load` reject a `play` that is still pending. The player has
    // raised its turn by then, so it ignores the rejection.
    const giveUp = () => underWay.find(({ what }) => what === 'output')?.end(new Error('AbortError'))
    const output = {
      src: '',
      volume: 1,
      paused: true,
      ended: false,
      error: null,
      play() {
        output.paused = false
        // Without a source, it waits for one.
        return output.src ? wait('output') : new Promise<void>(() => {})
      },
      pause() {
        output.paused = true
        giveUp()
      },
      load: giveUp,
      removeAttribute: () => void (output.src = ''),
      onended: null,
      onerror: null,
      onpause: null,
      onplay: null,
    }
    outputs.push(output)
    return output
  }

  const player = new PlaylistPlayer({
    open,
    setVolume: (output, volume) => void (output.volume = volume),
    async source({ id }) {
      await wait(`file ${id}`)
      // The path without `blob:` makes `town` one of the app's own pieces to `outputFault`. The
      // others get a new address at each lookup, so one that is never revoked stays in the map and
      // is noticed.
      const address = id === 'town' ? '/audio/town.mp3' : `blob:${addresses.size}-${Math.random()}`
      addresses.set(address, id)
      return address
    },
    revoke: (address) => void addresses.delete(address),
    // Keeps the arguments as they came, so a call without an ambience is `[true]` or `[false]`,
    // not a pair with undefined.
    own: (...given) => void (device.owned = given),
    allowed: () => device.allowed,
    visible: () => device.visible,
    random: () => device.draw,
  })
  /** The track that is heard. */
  const heard = () => outputs.filter(({ paused, src }) => !paused && src).map(({ src }) => addresses.get(src))
  // Ending a file makes the player call `play`, which adds a new wait. Hence the flush after each,
  // and the loop until none is left. A fault rejects them all.
  async function settle(fault?: Error) {
    while (underWay.length > 0) {
      underWay[0]?.end(fault)
      await flush()
    }
  }
  const end = async () => {
    // After a stop the handler is null, so this does nothing and silence stays silence.
    outputs[0]?.onended?.call(globalThis as never, new Event('ended'))
    await settle()
  }
  // The spread copies `allowed`, `visible`, `draw` and `owned` as they are now. Tests that change
  // or read them later go through `device` itself.
  return { ...device, device, player, heard, settle, end }
}

/**
 * `setImmediate` comes after the pending promise callbacks, so whatever the player does in reply
 * to an ended wait is done by then.
 */
const flush = () => new Promise<void>((done) => setImmediate(done))

/**
 * The tracks are copies of the first default one, so they differ by id and share its title. `last`
 * holds just the final track: b for a and b.
 */
function libraryOf(tracks: string[], settings: Partial<AudioLibrary> = {}): AudioLibrary {
  const [sample] = defaultAudioLibrary().tracks
  return {
    ...defaultAudioLibrary(),
    tracks: tracks.flatMap((id) => (sample ? { ...sample, id, bundled: undefined } : [])),
    playlists: [
      { id: 'all', name: 'All', tracks },
      { id: 'last', name: 'Last', tracks: tracks.slice(-1) },
    ],
    ...settings,
  }
}

test('whatever is pressed while files are slow, one piece sounds at most and no address is left', async () => {
  const tracks = ['a', 'b', 'c']
  const next = (track: string) => tracks[(tracks.indexOf(track) + 1) % tracks.length] ?? ''
  for (let seed = 1; seed <= 150; seed += 1) {
    const chance = new Chance(seed)
    const { player, heard, settle, underWay, addresses, outputs } = slowDevice()
    player.configure(libraryOf(tracks))
    // The plain model: what a cassette deck would do.
    let status = 'stopped' as PlayerState['status']
    let track: string | undefined
    let waitsFor = ''
    // Resuming the paused track needs no file, since its address was kept. Anything else begins
    // with a lookup.
    const start = (wanted: string) => {
      waitsFor = status === 'paused' && wanted === track ? 'output' : `file ${wanted}`
      status = 'loading'
      track = wanted
    }
    const log: string[] = []
    for (let step = 0; step < 40; step += 1) {
      const action = chance.pick(['play', 'play', 'next', 'pause', 'stop', 'time', 'time', 'time', 'time'])
      if (action === 'play') {
        const wanted = chance.pick(tracks) ?? ''
        void player.play('all', wanted)
        start(wanted)
      } else if (action === 'next') {
        void player.next()
        // After Stop there is no playlist to go on with.
        if (track !== undefined) start(next(track))
      } else if (action === 'pause') {
        // A pause while loading stops the player but leaves the track, so Next can still go on
        // from it. Stop forgets it.
        player.pause()
        if (status === 'playing') status = 'paused'
        if (status === 'loading') status = 'stopped'
      } else if (action === 'stop') {
        player.stop()
        status = 'stopped'
        track = undefined
      } else {
        // Anything may come first; only what was asked for last counts.
        const arrived = chance.pick(underWay)
        // Looked up before `end` removes the entry. If a was pressed twice, two waits for `file a`
        // are pending, and the older one must change nothing when it arrives.
        const isLast = arrived === underWay.findLast(({ what }) => what === arrived?.what)
        arrived?.end()
        if (status === 'loading' && isLast && arrived?.what === waitsFor) {
          if (waitsFor === 'output') status = 'playing'
          else waitsFor = 'output'
        }
      }
      await flush()
      log.push(action ?? '')
      expect(player.getSnapshot(), `${seed}: ${log.join()}`).toMatchObject({ status, error: '' })
      expect(player.getSnapshot().trackId).toBe(track)
      expect(outputs.length).toBeLessThan(2)
      expect(addresses.size).toBeLessThan(2)
      // The output counts as sounding from the call of `play`, before its promise resolves.
      const sounds = status === 'playing' || (status === 'loading' && waitsFor === 'output')
      expect(heard(), `${seed}: ${log.join()}`).toEqual(sounds ? [track] : [])
    }
    // Files still pending now arrive after the stop, and their addresses have to be revoked too.
    player.stop()
    await settle()
    expect(addresses.size).toBe(0)
    expect(heard()).toEqual([])
  }
})

/** What is heard when a playlist of three goes on by itself, from its first track. */
async function heardAlone(settings: Partial<AudioLibrary>, draws: number[]): Promise<string> {
  const { device, player, settle, end, heard } = slowDevice()
  player.configure(libraryOf(['a', 'b', 'c'], settings))
  void player.play('all')
  await settle()
  let order = ''
  for (const draw of draws) {
    order += heard()[0] ?? '-'
    // Set before the track ends, because that is when the next one is drawn. The last draw picks a
    // track that is no longer noted down.
    device.draw = draw
    await end()
  }
  return order
}

test.each([
  { shuffle: false, repeat: true, order: 'abcab' },
  { shuffle: false, repeat: false, order: 'abc--' },
  // A round has every track once, and the next one doesn't open with the track that just ended.
  { shuffle: true, repeat: true, order: 'acbca' },
  { shuffle: true, repeat: false, order: 'acb--' },
])('a playlist goes on by itself: $order', async ({ order, ...settings }) => {
  // With shuffle and repeat, `acb` is the first round. The second may not open with b, which just
  // ended, and goes on with c and a.
  expect(await heardAlone(settings, [0.99, 0, 0.99, 0, 0])).toBe(order)
})

test('a playlist of one goes round, or ends', async () => {
  for (const repeat of [true, false]) {
    const { player, settle, end, heard } = slowDevice()
    // Shuffle goes along with repeat here: a new round has to open with the track that just ended,
    // as there is no other.
    player.configure(libraryOf(['a'], { repeat, shuffle: repeat }))
    void player.play('all')
    await settle()
    await end()
    expect(heard()).toEqual(repeat ? ['a'] : [])
  }
})

test('scenes switch playlists while one plays, and only then', async () => {
  const { device, player, settle, heard } = slowDevice()
  const library = libraryOf(['a', 'b'], { followScenes: true, assignments: { tavern: 'last' }, ambience: 'fire' })
  player.configure(library, 'tavern')
  expect(device.owned).toEqual([])
  void player.play('all')
  await settle()
  expect(device.owned).toEqual([true, 'fire'])
  // No playlist is assigned to this scene, so a plays on. Leaving the tavern also matters for
  // later: `configure` does nothing about a scene that hasn't changed.
  player.configure(library, 'blacksmith')
  expect(heard()).toEqual(['a'])
  player.pause()
  player.configure(library, 'tavern')
  expect(player.getSnapshot()).toMatchObject({ status: 'paused', trackId: 'a' })
  void player.play('all', 'a')
  player.configure(library, 'blacksmith')
  await settle()
  player.configure(library, 'tavern')
  await settle()
  expect(heard()).toEqual(['b'])
  // The track that plays is deleted.
  player.configure(libraryOf(['a']))
  expect(player.getSnapshot()).toEqual({ status: 'stopped', error: '' })
  expect(device.owned).toEqual([false])
})

test('a hidden page is silent, whatever keys are pressed, and its place is kept', async () => {
  const { device, player, settle, heard, outputs } = slowDevice()
  player.configure(libraryOf(['a', 'b']))
  void player.play('all', 'b')
  await settle()
  device.visible = false
  player.visibility()
  expect(heard()).toEqual([])
  const [output] = outputs
  const press = async (key: 'play' | 'pause') => {
    // The hidden player pauses the output again, which rejects this pending `play`; uncaught, that
    // would fail the run. `pause` returns nothing, hence the second `?.`.
    output?.[key]()?.catch(() => {})
    output?.[`on${key}`]?.call(globalThis as never, new Event(key))
    await settle()
  }
  await press('play')
  expect(heard()).toEqual([])
  device.visible = true
  player.visibility()
  expect(player.getSnapshot()).toMatchObject({ status: 'paused', trackId: 'b' })
  // The keyboard's own keys play and pause the element, past the player.
  await press('play')
  expect(player.getSnapshot().status).toBe('playing')
  await press('pause')
  expect(player.getSnapshot().status).toBe('paused')
})

test('a file that fails says why, and gives the scenes their music back', async () => {
  const { device, player, settle, addresses } = slowDevice()
  player.configure(libraryOf(['a', 'b']))
  const failures = [
    ['This audio file is missing. Import it again.', 'This audio file is missing. Import it again.'],
    ['Something else', 'Audio could not start. Check the file and device volume, then press Play.'],
  ]
  for (const [fault, told] of failures) {
    void player.play('all')
    // Rejects the file of a, then that of b, which the player tries next. With none left it stops
    // and tells the fault. Messages with "missing" or "read" are told as they are, others are
    // replaced.
    await settle(new Error(fault))
    expect(player.getSnapshot()).toEqual({ status: 'stopped', error: told })
    expect(device.owned).toEqual([false])
  }
  expect(addresses.size).toBe(0)
})

test('the music goes on after a file that the browser can’t play, as long as there is another one', async () => {
  const { player, settle, end, heard, underWay, outputs } = slowDevice()
  player.configure(libraryOf(['a', 'b', 'c'], { repeat: true }))
  // The lookup has to end first, because the player attaches `onerror` only once it has an address
  // to play.
  const fail = async () => {
    underWay[0]?.end()
    await flush()
    outputs[0]?.onerror?.call(globalThis as never, new Event('error'))
    await flush()
  }
  const fault = 'This file could not play on this device. Try another audio format.'
  void player.play('all')
  // A thumb taps twice, and the button resumes what is loading.
  void player.play('all', player.getSnapshot().trackId)
  // Ends the lookup of the first tap, which is outdated. `fail` then ends that of the second,
  // which counts.
  underWay[0]?.end()
  await fail()
  await settle()
  expect([heard(), player.getSnapshot().error]).toEqual([['b'], `“Town Theme” was left out. ${fault}`])
  await end()
  expect([heard(), player.getSnapshot().error]).toEqual([['c'], ''])
  // Whoever wants the dirge doesn't want the dance that follows it.
  void player.play('all', 'a')
  await fail()
  await settle()
  expect([heard(), player.getSnapshot()]).toEqual([[], { status: 'stopped', error: fault }])
  void player.play('all')
  // Repeat is on, yet the third fault ends it: each piece is remembered as faulty until one is
  // heard to its end.
  for (const _ of ['a', 'b', 'c']) await fail()
  expect([heard(), player.getSnapshot()]).toEqual([[], { status: 'stopped', error: fault }])

  // Without a sound output, Firefox begins each piece before it says that it can't.
  void player.play('all')
  // `settle` brings the piece as far as playing before it fails. If a mere start cleared the
  // faulty ones, repeat would go round without end.
  for (const _ of ['a', 'b', 'c']) {
    await settle()
    await fail()
  }
  expect(player.getSnapshot()).toEqual({ status: 'stopped', error: fault })
})

// The codes are those of `MediaError`: 2 for the network, 3 for decoding. They count only for
// addresses without `blob:`; an imported file is told to be in an unsuitable format whatever the
// code.
test.each([
  [2, 'This piece needs a connection. Press Play once there is one.'],
  [3, 'Audio could not start. Check the file and device volume, then press Play.'],
])('a piece of ours that ends with fault %i says what helps', async (code, told) => {
  const { player, settle, underWay, outputs } = slowDevice()
  player.configure(libraryOf(['town']))
  void player.play('all')
  underWay[0]?.end()
  await flush()
  Object.assign(outputs[0] ?? {}, { error: { code } })
  outputs[0]?.onerror?.call(globalThis as never, new Event('error'))
  await settle()
  expect(player.getSnapshot().error).toBe(told)
})

/*
 * Plays encounters through the keeper on an emptied device and checks what is saved, what stays
 * unsaved and what each window shows. A test creates an encounter, opens one or more windows on
 * it, changes it there or straight through `encounterRequest`, and compares the windows with a
 * fresh read. Bad lines are played by a wrapped request function that fails before or after the
 * real one. Windows learn of changes by events and polling, so many expectations poll instead of
 * looking once.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { hurt, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { nextTurn, withoutCombatants } from '#model/rules/encounters/turns.ts'
import { campaign, mapRecord, money, purse } from '#model/testing/campaign.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { listEncounterDrafts } from '#storage/ops/encounter-drafts.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { replaceCampaign } from '../backups/restore-file.ts'
import { followCampaign, getSnapshot } from '../snapshot.ts'
import { createEncounter } from './create-encounter.ts'
import { keepEncounter } from './encounter-keeper.ts'
import { encounterRequest, rememberLeaving, whoLeft } from './encounter-request.ts'

beforeEach(emptyDevice)

const goblins = (...ids: string[]): Encounter => ({ ...newEncounter(), combatants: ids.map(newCustomEnemy) })
const read = (id: string) => encounterRequest('encounters/detail', { id })

/** Opens an encounter as a window does; `cuts` says before which requests, and after which, the line breaks. */
async function openWindow(id: string, cuts: () => 'before' | 'after' | undefined = () => undefined) {
  // The keeper's own requests pass here, but its detail poller isn't given this function and is
  // never cut. With "before" nothing was carried out; with "after" the work is done and its answer
  // is lost. The window gets the same error for both.
  const ask = async (...[path, request]: Parameters<typeof encounterRequest>) => {
    const cut = cuts()
    if (cut === 'before') throw new TypeError('Failed to fetch')
    const answer = await encounterRequest(path, request)
    if (cut === 'after') throw new TypeError('Failed to fetch')
    return answer
  }
  const keeper = keepEncounter(id, ask as typeof encounterRequest)
  const close = keeper.open()
  // `change` does nothing until there is a saved encounter, so a test gets its window once the
  // first answer is in.
  await expect.poll(() => keeper.current().saved).toBeDefined()
  // Sets fields to fixed values, as typing does. Replayed on another draft it gives the same
  // values, unlike `hit`, which counts down from what it finds.
  const type = (combatantId: string, fields: Partial<Encounter['combatants'][number]>) =>
    keeper.change((now) => ({
      ...now,
      combatants: now.combatants.map((one) => (one.id === combatantId ? { ...one, ...fields } : one)),
    }))
  // The unsaved draft goes before the saved body, as on a screen.
  const shown = () => keeper.current().changed?.draft ?? keeper.current().saved?.body ?? newEncounter()
  return { ...keeper, close, type, shown }
}

async function rollCount(id: string): Promise<number> {
  // The first roll in the log is the newest, and its number serves as the count; an empty log
  // gives 0.
  return (await encounterRequest('encounters/log', { id })).rolls[0]?.seq ?? 0
}

/** As another screen, or another device, changes what it read before. */
async function changeElsewhere(id: string, change: (now: Encounter) => Encounter, seen?: Encounter): Promise<void> {
  // The revision is the newest, but the change is built on `seen` if that is given. Sending this
  // older state as `before` lets the save tell what was changed here from what others changed
  // since.
  const { revision, body } = await read(id)
  const before = seen ?? body
  await encounterRequest('encounters/save', { id, revision, encounter: change(before), before })
}
const passTurn = (id: string) => changeElsewhere(id, nextTurn)

const hit = (combatantId: string) => (now: Encounter) => ({
  ...now,
  combatants: now.combatants.map((one) => (one.id === combatantId ? hurt(one, 1) : one)),
})

test('damage typed while the turn passes elsewhere is saved on top of it; another name is refused and stays', async () => {
  const id = await createEncounter('device', goblins('a', 'b'))
  const tracker = await openWindow(id)
  tracker.type('a', { hp: 3 })
  // The turn raises the revision while the damage is still unsaved. The window then merges the
  // two, because they touch different fields.
  await passTurn(id)
  await expect.poll(tracker.shown).toMatchObject({ activeId: 'a', combatants: [{ hp: 3 }, {}] })
  expect(await tracker.save()).toBe(true)
  tracker.change((now) => ({ ...now, name: 'Ambush' }))
  await changeElsewhere(id, (now) => ({ ...now, name: 'Brawl' }))
  // Both sides changed the name, so the merge fails and the draft stays as it was typed. The wait
  // makes sure that the window has seen the other name before it saves.
  await expect.poll(() => tracker.current().saved?.body.name).toBe('Brawl')
  expect(await tracker.save()).toBe(false)
  expect(tracker.current().error).toBe('Encounter changed in another tab. Export your draft and reload.')
  expect(tracker.shown().name).toBe('Ambush')
  tracker.close()
})

test('two windows of a device go on with the same unsaved fight, and passing one turn in both passes one', async () => {
  const id = await createEncounter('device', goblins('a', 'b'))
  const [one, other] = [await openWindow(id), await openWindow(id)]
  // Changes are kept as steps and run again on the draft that the device has. Each window first
  // counts a from 10 to 9 by itself; replayed on top of each other, the two hits give 8.
  one.change(hit('a'))
  other.change(hit('a'))
  other.change(hit('b'))
  const fought = { combatants: [{ hp: 8 }, { hp: 9 }] }
  for (const window of [one, other]) await expect.poll(window.shown).toMatchObject(fought)
  // Closing keeps the waiting steps at once, so the window opened next finds the whole fight.
  one.close()
  const again = await openWindow(id)
  expect(again.shown()).toMatchObject(fought)
  // Whichever window saves second finds the request already marked in the shared draft and sends
  // that same one, or finds nothing left to save. Either way it succeeds.
  expect(await Promise.all([again.save(), other.save()])).toEqual([true, true])
  for (const window of [again, other]) await expect.poll(() => window.current().changed).toBeUndefined()
  expect((await read(id)).body).toMatchObject(fought)
  again.close()
  other.close()
})

test('a figure that is called like its fighter gets the new name as well', async () => {
  const id = await createEncounter('device', goblins('wolf', 'guest'))
  const figure = (combatantId: string, label: string) => {
    return {
      id: combatantId,
      combatantId,
      encounterId: id,
      label,
      kind: 'creature',
      column: 1,
      row: 1,
      visibility: 'party',
    }
  }
  // The first label equals its fighter's name and may follow it. The second was given by hand, so
  // the new name "Vampire lord" must not show up on the map.
  const map = mapRecord('vale', {
    name: 'Vale',
    grid: { columns: 9, rows: 9 },
    tokens: [figure('wolf', newCustomEnemy('wolf').name), figure('guest', 'A stranger')],
  })
  await changeCampaign(() => campaign({ purses: [purse()], journal: { world: { ...emptyWorld(), maps: [map] } } }))
  onTestFinished(followCampaign())
  const tracker = await openWindow(id)
  // `change` looks up the open campaign in the snapshot, so typing waits until that is ready.
  await expect.poll(() => getSnapshot().ready).toBe(true)
  tracker.type('wolf', { name: 'Greyback' })
  tracker.type('guest', { name: 'Vampire lord' })
  expect(await tracker.save()).toBe(true)
  const [vale] = readWorld((await readCampaign()).journal.world).maps
  expect(vale?.tokens?.map(({ label }) => label)).toEqual(['Greyback', 'A stranger'])
  tracker.close()
})

test('a hit whose answer was lost counts once, with what was typed since', async () => {
  const id = await createEncounter('device', goblins('a', 'b'))
  let cut: 'before' | 'after' | undefined
  const page = await openWindow(id, () => cut)
  for (const [lost, hp] of [
    ['after', 7],
    ['before', 4],
  ] as const) {
    // With "after" the save has landed, with "before" it hasn't. In both cases the draft still
    // holds the request that was sent.
    cut = lost
    page.type('a', { hp })
    expect(await page.save()).toBe(false)
    cut = undefined
    await passTurn(id)
    // Typed on top of the unanswered request. The next save first repeats that request under its
    // old key, then sends this change in a second one.
    page.type('b', { hp })
    expect(await page.save()).toBe(true)
    expect(page.current()).toMatchObject({ error: '', changed: undefined })
    expect((await read(id)).body.combatants).toMatchObject([{ hp }, { hp }])
  }
  // The turn passed once in each run: first to a, then to b.
  expect((await read(id)).body.activeId).toBe('b')
  page.close()
})

test('a fraction that breaks a tie is saved as the place that it gives', async () => {
  const id = await createEncounter('device', goblins('a', 'b'))
  const page = await openWindow(id)
  page.type('a', { initiative: 14 })
  // The half puts b ahead of a at the same 14. Saving turns it into the order of the list and
  // drops the fraction, so both are stored with 14.
  page.type('b', { initiative: 14.5 })
  await page.save()
  const { body } = await read(id)
  expect(body.combatants.map((one) => one.id + one.initiative)).toEqual(['b14', 'a14'])
  page.close()
})

test('a value that can’t be saved is named as on the screen, and stays as it was typed', async () => {
  const page = await openWindow(await createEncounter('device', goblins('a')))
  // The refusal names a path in the encounter; the fighter's name comes from the draft, where it
  // is Grub by now though never saved.
  page.type('a', { name: 'Grub', maxHp: 0, hp: 0 })
  await page.save()
  expect(page.current()).toMatchObject({ error: 'Grub: Max HP must be at least 1.', changed: { draft: page.shown() } })
  // A change clears the old error. With no fighters left, the round is the one bad value, and it
  // belongs to nobody by name.
  page.change((now) => ({ ...now, round: 0, combatants: [] }))
  await page.save()
  expect(page.current().error).toBe('Round must be at least 1.')
  page.close()
})

test('what a dropped page hadn’t saved comes back as unsaved, until it is saved or dropped', async () => {
  const id = await createEncounter('device', goblins('a'))
  const page = await openWindow(id)
  page.type('a', { conditions: 'Prone' })
  // The change is younger than the pause before keeping, so closing has to write it.
  page.close()
  // The keeper reads the device's draft before it shows the first answer, so `changed` can be
  // checked as soon as the window is there.
  const again = await openWindow(id)
  expect(again.current().changed?.draft.combatants[0]?.conditions).toBe('Prone')
  await again.save()
  again.close()
  const later = await openWindow(id)
  expect(later.current().changed).toBeUndefined()
  later.type('a', { hp: 1 })
  // Reloading drops the draft on the device too, so the last window shows the saved 10 hit points
  // and not 1.
  await later.reload()
  later.close()
  const last = await openWindow(id)
  expect(last.current()).toMatchObject({ changed: undefined, saved: { body: { combatants: [{ hp: 10 }] } } })
  last.close()
})

test('a copy of the campaign has each hit of a fight, and every window goes on from it once it is loaded', async () => {
  const id = await createEncounter('device', goblins('a'))
  const tracker = await openWindow(id)
  const hp = () => tracker.shown().combatants[0]?.hp
  tracker.type('a', { hp: 7 })
  // The hit isn't saved yet, so the export has to take it from the draft on the device.
  await expect
    .poll(async () => (await exportDeviceCampaign()).localEncounters)
    .toMatchObject([{ body: tracker.shown() }])
  const copy = await exportDeviceCampaign()
  await tracker.save()
  for (const left of [5, 4]) {
    tracker.type('a', { hp: left })
    await tracker.save()
  }
  tracker.type('a', { hp: 2 })
  // Waits until the device has the draft with 2 hit points, so that loading the copy has something
  // to replace.
  await expect.poll(listEncounterDrafts).toEqual([id])
  await replaceCampaign(copy)
  // A window ignores a detail with a lower revision than it has. The loaded encounter must
  // therefore come with one that is high enough, though it was copied two saves earlier.
  await expect.poll(hp).toBe(7)
  tracker.type('a', { hp: 6 })
  await tracker.save()
  expect((await read(id)).body.combatants[0]?.hp).toBe(6)
  tracker.close()
  // A group that changes devices loads its campaign each week, for years.
  for (let week = 0; week < 60; week += 1) await replaceCampaign(await exportDeviceCampaign())
  expect((await read(id)).body.combatants[0]?.hp).toBe(6)
})

test('only a roll without an answer waits to be sent again, and it is the same roll', async () => {
  const id = await createEncounter('device', goblins('a'))
  let cut: 'after' | undefined
  const page = await openWindow(id, () => cut)
  await page.roll({ formula: '1d20+' })
  // This refusal is an answer, so nothing is left to repeat.
  expect(page.current()).toMatchObject({ error: expect.stringContaining('dice formula'), pendingRoll: undefined })
  await page.roll({ manual: true, total: 100_001 })
  expect(page.current().error).toBe('Enter a whole-number physical total from -100000 to 100000.')
  cut = 'after'
  await page.roll({ formula: '1d1000' })
  expect(page.current().pendingRoll).toBeDefined()
  cut = undefined
  // A turn passes between the roll and its repeat, so the newer revision must not make it a second
  // roll.
  await passTurn(id)
  expect(await page.retryRoll()).toBe(true)
  const { rolls } = await encounterRequest('encounters/log', { id })
  expect(rolls).toHaveLength(1)
  expect(page.current()).toMatchObject({ rolls, pendingRoll: undefined })
  page.close()
})

test('a request whose answer was lost never gives its id to another encounter', async () => {
  // Carries out the request and then loses the answer, so an encounter exists whose id the caller
  // never heard.
  const lost = (async (...asked: Parameters<typeof encounterRequest>) => {
    await encounterRequest(...asked)
    throw new TypeError('Failed to fetch')
  }) as typeof encounterRequest
  const [first, second] = [goblins('a'), goblins('b')]
  await expect(createEncounter('device', first, undefined, lost)).rejects.toThrow('Failed to fetch')
  // Sent again with the same encounter, this repeats the first request and creates nothing new.
  // The next call starts afresh, as that one was answered, and `second` gets its own id: three
  // encounters in all.
  await createEncounter('device', first)
  await expect(createEncounter('device', first, undefined, lost)).rejects.toThrow('Failed to fetch')
  expect((await read(await createEncounter('device', second))).body).toEqual(second)
  expect((await encounterRequest('encounters', { code: 'device' })).encounters).toHaveLength(3)
})

test.each([1, 2, 3])(
  'two windows, another device and a map play one fight over a bad line, and everything counts once (seed %i)',
  async (seed) => {
    // The seed fixes each choice, so a failing run can be repeated.
    const chance = new Chance(seed * 6151)
    const ids = Array.from({ length: 5 }, (_, index) => `g${index}`)
    // At most one hit lands in each of the 120 rounds, so nobody gets down to 0.
    const id = await createEncounter('device', {
      ...newEncounter(),
      combatants: ids.map((one) => ({ ...newCustomEnemy(one), hp: 500, maxHp: 500 })),
    })
    // 0 cuts before the request, 1 cuts after it, and 2 to 11 find no entry and let it through:
    // two in twelve are lost.
    const cuts = () => (['before', 'after'] as const)[chance.below(12)]
    const windows = [await openWindow(id, cuts), await openWindow(id, cuts)]
    /** The fight as one would note it on paper: who is left and how well, whose turn it is, and the round. */
    const paper = { left: [...ids], hp: new Map(ids.map((one) => [one, 500])), turn: -1, round: 1 }
    const note = (one: string) => paper.hp.set(one, (paper.hp.get(one) ?? 0) - 1)
    // What the other device read last. It hits from this older state on purpose, while turns and
    // saves may have moved the fight on.
    let seenElsewhere = (await read(id)).body
    let saves = 0
    const save = async (window: (typeof windows)[number]) => {
      // A lost line is the one accepted reason for a failed save; another error fails the test
      // instead of being retried.
      while (!(await window.save())) expect(window.current().error).toContain('no connection')
      saves += 1
    }

    for (let round = 0; round < 120; round += 1) {
      const place = chance.below(2)
      const window = windows[place] ?? windows[0]
      if (!window) continue
      // Case 7, which takes a fighter out, can come up in rounds 0, 25, 50, 75 and 100 alone, so
      // the fight isn't emptied early.
      switch (chance.below(round % 25 === 0 ? 8 : 7)) {
        case 0:
        case 1: {
          const target = chance.pick(window.shown().combatants)
          if (!target) break
          window.change(hit(target.id))
          note(target.id)
          break
        }
        case 2:
          await passTurn(id)
          // From -1 the first pass gives 0, the first fighter. With five left, a pass from 4 gives
          // 5, which wraps to 0 and adds a round; with nobody left, no round is added.
          paper.turn += 1
          if (paper.turn === paper.left.length)
            [paper.turn, paper.round] = [0, paper.round + (paper.left.length ? 1 : 0)]
          break
        case 3: {
          const count = await rollCount(id)
          await window.roll({ formula: '1d1000' })
          // Repeats the roll until it is answered. The log must then have grown by one however
          // many answers were lost, or by none if the roll ended in an error.
          while (window.current().pendingRoll) await window.retryRoll()
          expect((await rollCount(id)) - count).toBe(window.current().error ? 0 : 1)
          break
        }
        case 4:
          await save(window)
          break
        case 5: {
          const target = chance.pick(paper.left)
          if (!target) break
          await changeElsewhere(id, hit(target), seenElsewhere)
          note(target)
          seenElsewhere = (await read(id)).body
          break
        }
        case 6:
          // Closing in the midst of unsaved hits must lose none: the new window takes them up from
          // the device.
          window.close()
          windows[place] = await openWindow(id, cuts)
          break
        case 7: {
          const gone = chance.pick(paper.left)
          if (!gone) break
          await changeElsewhere(id, (now) => withoutCombatants(now, new Set([gone])))
          seenElsewhere = (await read(id)).body
          const active = paper.left[paper.turn]
          paper.left = paper.left.filter((one) => one !== gone)
          // Whoever had the turn keeps it, though their place may move up. If they are the one
          // taken out, the same index already points to the next; past the end it wraps and a
          // round begins. With g2 gone at place 2 of three, the turn goes to 0.
          if (active !== undefined && active !== gone) paper.turn = paper.left.indexOf(active)
          else if (paper.turn === paper.left.length) [paper.turn, paper.round] = [0, paper.round + 1]
          break
        }
      }
      // Turns and removals go straight to the saved encounter, so round and turn must agree after
      // each step. Hit points are compared at the end, since windows may still hold unsaved hits.
      const { body } = await read(id)
      expect(body).toMatchObject({ round: paper.round, activeId: paper.left[paper.turn] ?? '' })
    }
    const noted = paper.left.map((one) => [one, paper.hp.get(one)])
    const hitPoints = ({ combatants }: Encounter) => combatants.map((one) => [one.id, one.hp])
    await expect
      .poll(async () => {
        // One window's save may leave the other behind for a moment, so both save again until the
        // saved fight and the two windows match the paper.
        for (const window of windows) await save(window)
        return [hitPoints((await read(id)).body), ...windows.map((window) => hitPoints(window.shown()))]
      })
      .toEqual([noted, noted, noted])
    expect(saves).toBeGreaterThan(3)
    for (const window of windows) window.close()
  },
)

test('loot whose answer was lost, or whose request was, is handed out once', async () => {
  await changeCampaign(() => campaign({ purses: [purse({ copper: 0 })] }))
  // 5 gp are 500 copper, so two encounters handed out once each bring the empty purse to 1000,
  // with two entries in the ledger.
  const spoils = { ...newEncounter(), coins: { ...newEncounter().coins, gp: 5 }, coinPurseId: 'ana' }
  for (const cut of ['before', 'after'] as const) {
    const id = await createEncounter('device', spoils)
    let lost: typeof cut | undefined
    const window = await openWindow(id, () => lost)
    await window.conclude()
    lost = cut
    // With "before" the award never arrived and the second press makes it. With "after" it was
    // made, and the second press must succeed without paying again.
    expect(await window.award(1)).toBe(false)
    lost = undefined
    expect(await window.award(1)).toBe(true)
    expect(window.current().notice).toBe('Loot transferred. This encounter cannot award loot again.')
    window.close()
  }
  const table = await readCampaign()
  expect([money(table, 'ana'), table.ledger.length]).toEqual([1000, 2])
})

test('whoever was taken out before the fight brings nothing back from it: their sheet may say more by now', async () => {
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  // The hit points equal those of the sheet, so a fighter has nothing to bring back unless the
  // fields given here say so.
  const fighter = (id: string, fields: object) => ({ ...newCustomEnemy(id), hp: 4, sheetHp: 4, ...fields })
  const combatants = [fighter('early', {}), fighter('hurt', { hp: 3 }), fighter('next', { initiative: 12 })]
  rememberLeaving('ford', { combatants }, { combatants: [] })
  // "hurt" has 3 hit points against 4 on the sheet and "next" has rolled initiative. "early" has
  // neither, so it is left out.
  expect(whoLeft('ford').map(({ id }) => id)).toEqual(['hurt', 'next'])
  // A fresh import has none of the first module's variables, as after a reload of the page, so the
  // list must come from the session storage.
  vi.resetModules()
  const reloaded = await import('./encounter-request.ts')
  expect(reloaded.whoLeft('ford')).toEqual(whoLeft('ford'))
})

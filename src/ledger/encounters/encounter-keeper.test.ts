import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { nextTurn } from '#model/rules/encounters/turns.ts'
import { campaign, money, purse } from '#model/testing/campaign.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { followCampaign, getSnapshot } from '../snapshot.ts'
import { createEncounter } from './create-encounter.ts'
import { keepEncounter } from './encounter-keeper.ts'
import { encounterRequest } from './encounter-request.ts'

beforeEach(emptyDevice)

const goblins = (...ids: string[]): Encounter => ({ ...newEncounter(), combatants: ids.map(newCustomEnemy) })
const read = (id: string) => encounterRequest('encounters/detail', { id })

/** Opens an encounter as a window does; `cuts` says before which requests, and after which, the line breaks. */
async function openWindow(id: string, cuts: () => 'before' | 'after' | undefined = () => undefined) {
  const ask = async (...[path, request]: Parameters<typeof encounterRequest>) => {
    const cut = cuts()
    if (cut === 'before') throw new TypeError('Failed to fetch')
    const answer = await encounterRequest(path, request)
    if (cut === 'after') throw new TypeError('Failed to fetch')
    return answer
  }
  const keeper = keepEncounter(id, ask as typeof encounterRequest)
  const close = keeper.open()
  await expect.poll(() => keeper.current().saved).toBeDefined()
  const type = (combatantId: string, fields: Partial<Encounter['combatants'][number]>) =>
    keeper.change((now) => ({
      ...now,
      combatants: now.combatants.map((one) => (one.id === combatantId ? { ...one, ...fields } : one)),
    }))
  const shown = () => keeper.current().changed?.draft ?? keeper.current().saved?.body ?? newEncounter()
  return { ...keeper, close, type, shown }
}

async function rollCount(id: string): Promise<number> {
  return (await encounterRequest('encounters/log', { id })).rolls[0]?.seq ?? 0
}

/** As another screen passes the turn. */
async function passTurn(id: string): Promise<void> {
  const { revision, body } = await read(id)
  await encounterRequest('encounters/save', { id, revision, encounter: nextTurn(body), before: body })
}

test('damage typed while the turn passes elsewhere is saved on top of it; the same field is refused and stays', async () => {
  const id = await createEncounter('device', goblins('a', 'b'))
  const [tracker, other] = [await openWindow(id), await openWindow(id)]
  tracker.type('a', { hp: 3 })
  await passTurn(id)
  await expect.poll(tracker.shown).toMatchObject({ activeId: 'a', combatants: [{ hp: 3 }, {}] })
  expect(await tracker.save()).toBe(true)
  other.type('b', { hp: 9 })
  tracker.type('b', { hp: 8 })
  expect(await other.save()).toBe(true)
  expect(await tracker.save()).toBe(false)
  expect(tracker.current().error).toBe('Encounter changed in another tab. Export your draft and reload.')
  expect(tracker.shown().combatants[1]?.hp).toBe(8)
  expect((await read(id)).body).toMatchObject({ activeId: 'a', combatants: [{ hp: 3 }, { hp: 9 }] })
  tracker.close()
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
  const map = mapRecordSchema.parse({
    id: 'vale',
    name: 'Vale',
    image: 'data:image/png;base64,AAAA',
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 9, rows: 9 },
    tokens: [figure('wolf', newCustomEnemy('wolf').name), figure('guest', 'A stranger')],
  })
  await changeCampaign(() => campaign({ purses: [purse()], journal: { world: { ...emptyWorld(), maps: [map] } } }))
  onTestFinished(followCampaign())
  const tracker = await openWindow(id)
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
    cut = lost
    page.type('a', { hp })
    expect(await page.save()).toBe(false)
    cut = undefined
    await passTurn(id)
    page.type('b', { hp })
    expect(await page.save()).toBe(true)
    expect(page.current()).toMatchObject({ error: '', changed: undefined })
    expect((await read(id)).body.combatants).toMatchObject([{ hp }, { hp }])
  }
  expect((await read(id)).body.activeId).toBe('b')
  page.close()
})

test('a value that can’t be saved is named as on the screen, and stays as it was typed', async () => {
  const page = await openWindow(await createEncounter('device', goblins('a')))
  page.type('a', { name: 'Grub', maxHp: 0, hp: 0 })
  await page.save()
  expect(page.current()).toMatchObject({ error: 'Grub: Max HP must be at least 1.', changed: { draft: page.shown() } })
  page.change((now) => ({ ...now, round: 0, combatants: [] }))
  await page.save()
  expect(page.current().error).toBe('Round must be at least 1.')
  page.close()
})

test('what a dropped page hadn’t saved comes back as unsaved, until it is saved or dropped', async () => {
  const id = await createEncounter('device', goblins('a'))
  const page = await openWindow(id)
  page.type('a', { conditions: 'Prone' })
  page.close()
  const again = await openWindow(id)
  expect(again.current().changed?.draft.combatants[0]?.conditions).toBe('Prone')
  await again.save()
  again.close()
  const later = await openWindow(id)
  expect(later.current().changed).toBeUndefined()
  later.type('a', { hp: 1 })
  await later.reload()
  later.close()
  const last = await openWindow(id)
  expect(last.current()).toMatchObject({ changed: undefined, saved: { body: { combatants: [{ hp: 10 }] } } })
  last.close()
})

test('only a roll without an answer waits to be sent again, and it is the same roll', async () => {
  const id = await createEncounter('device', goblins('a'))
  let cut: 'after' | undefined
  const page = await openWindow(id, () => cut)
  await page.roll({ formula: '1d20+' })
  expect(page.current()).toMatchObject({ error: expect.stringContaining('dice formula'), pendingRoll: undefined })
  await page.roll({ manual: true, total: 100_001 })
  expect(page.current().error).toBe('Enter a whole-number physical total from -100000 to 100000.')
  cut = 'after'
  await page.roll({ formula: '1d1000' })
  expect(page.current().pendingRoll).toBeDefined()
  cut = undefined
  await passTurn(id)
  expect(await page.retryRoll()).toBe(true)
  const { rolls } = await encounterRequest('encounters/log', { id })
  expect(rolls).toHaveLength(1)
  expect(page.current()).toMatchObject({ rolls, pendingRoll: undefined })
  page.close()
})

test('a request whose answer was lost never gives its id to another encounter', async () => {
  const lost = (async (...asked: Parameters<typeof encounterRequest>) => {
    await encounterRequest(...asked)
    throw new TypeError('Failed to fetch')
  }) as typeof encounterRequest
  const [first, second] = [goblins('a'), goblins('b')]
  await expect(createEncounter('device', first, lost)).rejects.toThrow('Failed to fetch')
  await createEncounter('device', first)
  await expect(createEncounter('device', first, lost)).rejects.toThrow('Failed to fetch')
  expect((await read(await createEncounter('device', second))).body).toEqual(second)
  expect((await encounterRequest('encounters', { code: 'device' })).encounters).toHaveLength(3)
})

test.each([1, 2, 3])(
  'two windows and a map play one fight over a bad line, and nothing that was typed is lost untold (seed %i)',
  async (seed) => {
    const chance = new Chance(seed * 6151)
    const ids = Array.from({ length: 8 }, (_, index) => `g${index}`)
    const id = await createEncounter('device', goblins(...ids))
    const cuts = () => (['before', 'after'] as const)[chance.below(12)]
    const windows = [await openWindow(id, cuts), await openWindow(id, cuts)]
    /** The fight as one would note it on paper: who is left, whose turn it is, and the round. */
    const paper = { left: [...ids], turn: -1, round: 1 }
    let [saves, clashes] = [0, 0]
    const notesOf = ({ combatants }: Encounter) => combatants.map(({ notes }) => notes)

    for (let round = 0; round < 250; round += 1) {
      const window = windows[chance.below(2)] ?? windows[0]
      if (!window) continue
      const typed = `typed ${round}`
      switch (chance.below(round % 25 === 0 ? 6 : 5)) {
        case 0:
        case 1: {
          const target = chance.pick(window.shown().combatants)
          if (!target) break
          window.type(target.id, { notes: typed, hp: Math.max(0, target.hp - 1) })
          expect(notesOf(window.shown())).toContain(typed)
          break
        }
        case 2:
          await passTurn(id)
          paper.turn += 1
          if (paper.turn === paper.left.length)
            [paper.turn, paper.round] = [0, paper.round + (paper.left.length ? 1 : 0)]
          break
        case 3: {
          const count = await rollCount(id)
          await window.roll({ formula: '1d1000' })
          while (window.current().pendingRoll) await window.retryRoll()
          expect((await rollCount(id)) - count).toBe(window.current().error ? 0 : 1)
          break
        }
        case 4: {
          const before = (await read(id)).body
          const [mine, seen] = [window.shown(), new Set(notesOf(window.current().changed?.before ?? before))]
          let isSaved = await window.save()
          while (!isSaved && window.current().error.includes('no connection')) isSaved = await window.save()
          if (!isSaved) {
            // It was told, and everything typed is still there.
            expect(window.current().error).toContain('changed in another tab')
            expect(window.shown()).toEqual(mine)
            clashes += 1
            while (window.current().error) await window.reload()
            break
          }
          saves += 1
          const after = (await read(id)).body
          const stored = new Set(notesOf(after))
          for (const text of notesOf(mine)) expect(stored.has(text) || seen.has(text)).toBe(true)
          for (const { id: one, notes } of before.combatants)
            if (after.combatants.some((combatant) => combatant.id === one))
              expect(stored.has(notes) || seen.has(notes)).toBe(true)
          break
        }
        case 5: {
          const gone = chance.pick(window.shown().combatants)
          if (!gone) break
          window.change((now) => ({ ...now, combatants: now.combatants.filter((one) => one !== gone) }))
          break
        }
      }
      const { body } = await read(id)
      const names = body.combatants.map((one) => one.id)
      if (names.length < paper.left.length) {
        const active = paper.left[paper.turn]
        paper.left = paper.left.filter((name) => names.includes(name))
        paper.turn = active === undefined ? -1 : paper.left.indexOf(active)
      }
      expect(body).toMatchObject({ round: paper.round, activeId: paper.left[paper.turn] ?? '' })
    }
    expect(Math.min(saves, clashes)).toBeGreaterThan(3)
    for (const window of windows) window.close()
  },
)

test('loot whose answer was lost, or whose request was, is handed out once', async () => {
  await changeCampaign(() => campaign({ purses: [purse({ copper: 0 })] }))
  const spoils = { ...newEncounter(), coins: { ...newEncounter().coins, gp: 5 }, coinPurseId: 'ana' }
  for (const cut of ['before', 'after'] as const) {
    const id = await createEncounter('device', spoils)
    let lost: typeof cut | undefined
    const window = await openWindow(id, () => lost)
    await window.conclude()
    lost = cut
    expect(await window.award(1)).toBe(false)
    lost = undefined
    expect(await window.award(1)).toBe(true)
    expect(window.current().notice).toBe('Loot transferred. This encounter cannot award loot again.')
    window.close()
  }
  const table = await readCampaign()
  expect([money(table, 'ana'), table.ledger.length]).toEqual([1000, 2])
})

/*
 * Checks how an open character sheet holds what a user changes until it is saved, and how it joins
 * that with what others write to the campaign meanwhile. A fresh device, campaign and rendered
 * hook stand ready before each test; tests that close and reopen the page put the new hook into
 * the shared `shown` and `leave`. Typed values wait in a draft for `save`, while presses on the
 * hit points are kept as differences. Most steps therefore run in the same order: change, let
 * somebody else write, save, then compare the screen with the stored campaign. Two tests do
 * without the hook and drive `keepSheet` with a save of their own.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { toast } from '#platform/toasts.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Refusal } from '#model/base/refusal.ts'
import { emptyCoins } from '#model/base/money/coins.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { characterSheetView } from '#model/rules/characters/character-sheet-view.ts'
import { economyFingerprint } from '#model/rules/finance/economy-fingerprint.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { roomBehind } from '#rooms/testing/room-behind.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { runDeviceCommand } from '#storage/ops/run-command.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { runCommand } from '../run.ts'
import { followCampaign, getSnapshot, showNewest } from '../snapshot.ts'
import { openSheet } from './open-sheet.ts'
import { emptyDraft, emptyLine } from './sheet-draft.ts'
import { keepSheet } from './sheet-keeper.ts'
import type { OpenSheet } from './sheet-requests.ts'
import { useOpenSheet } from './use-open-sheet.ts'

/**
 * The totals below start from these numbers. Damage takes the 2 temporary points first, so a hit
 * of 10 leaves 12 of the 20 hit points, and healing ends at 25.
 */
const sheet = { ...blankCharacterSheet(), name: 'Ana', hp: 20, maxHp: 25, tempHp: 2, portrait: '/art/elf.webp' }
const torch = { quantity: 1, notes: '', weight: 1, equipped: false }
const start = campaign({ purses: [purse({ sheet })] })

let close: () => void
/**
 * The hook replaces `current` with each render, so tests read it anew after every `act` instead of
 * holding on to a sheet.
 */
let shown: { current: OpenSheet | undefined }
let leave: () => void
beforeEach(async () => {
  await emptyDevice()
  await changeCampaign(() => start)
  close = followCampaign()
  // The campaign is loaded asynchronously. A hook rendered before it is ready would have no sheet,
  // and presses through `?.` would do nothing without a word.
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  ;({ result: shown, unmount: leave } = renderHook(() => useOpenSheet('ana')))
})
afterEach(() => act(close))

/**
 * Reads the stored campaign and not the screen, so that a change that is merely shown doesn't pass
 * for a saved one.
 */
const saved = async (): Promise<CampaignTable['purses'][number] | undefined> =>
  (await readCampaign()).purses.find(({ id }) => id === 'ana')
/**
 * Neither a save under way nor a change that still waits for the next one counts as finished.
 */
const finished = () => waitFor(() => expect(shown.current).toMatchObject({ isSaving: false, isDirty: false }))

test('presses during a save count too, and the next one takes them together', async () => {
  await act(async () => shown.current?.changeHitPoints(-1))
  // The first press is still being saved here, which is what makes the nine that follow wait
  // together.
  expect(shown.current?.isSaving).toBe(true)
  // A device that wakes with a wrong clock soon sets it right.
  vi.setSystemTime(Date.now() - 3_600_000)
  onTestFinished(() => void vi.useRealTimers())
  for (let press = 0; press < 9; press += 1) act(() => shown.current?.changeHitPoints(-1))
  // Ten presses in all: 2 go to the temporary points and 8 to the hit points, 20 - 8 = 12. The
  // screen counts them at once, before the second save has begun.
  expect(shown.current?.sheet).toMatchObject({ hp: 12, tempHp: 0 })
  await finished()
  expect(shown.current?.sheet).toMatchObject({ hp: 12, tempHp: 0 })
  // Revision 2 stands for two saves, one with the first press and one with the other nine. A save
  // for each press would have led to 10.
  expect(await saved()).toMatchObject({ sheetRevision: 2, sheet: { hp: 12, tempHp: 0, portrait: '/art/elf.webp' } })
})

test('presses count from what somebody else made of the hit points at that moment', async () => {
  const table = await readCampaign()
  const before = characterSheetView(table.purses.find(({ id }) => id === 'ana') ?? purse(), table.holdings, undefined)
  // Not awaited on purpose: the press has to fall while this write is still on its way.
  const wounds = runDeviceCommand({
    kind: 'character',
    purseId: 'ana',
    before,
    sheet: { ...before, hp: 10, tempHp: 0 },
  })
  act(() => shown.current?.changeHitPoints(-1))
  await wounds
  await finished()
  // The press takes 1 from the 10 that the other write left. Had it been kept as a total, it would
  // have brought back the 20 hit points from before the wounds.
  expect(shown.current).toMatchObject({ error: '', sheet: { hp: 9, tempHp: 0 } })
})

test.each(['open', 'closed'])(
  'what the DM writes out of the fight counts no hit twice on a page that is %s',
  async (page) => {
    // Stands for the fight writing the outcome of a hit that the player has already pressed on the
    // sheet. `fromFight` marks it as such, and `before` is read anew since the campaign changes
    // between the calls.
    const writeFromFight = async (hp: number) => {
      const before = characterSheetView((await saved()) ?? purse(), [], undefined)
      await act(() =>
        runCommand({ kind: 'character', purseId: 'ana', before, sheet: { ...before, hp }, fromFight: true }),
      )
    }
    const open = () => act(async () => void shown.current?.openDraft())
    /** Each change waits beside a note, as beside a spell slot that was used. */
    const meanwhile = async (write: () => void, hp: number) => {
      await open()
      // The note keeps the draft dirty whatever becomes of the hit, and gives the wait below a
      // text to look for on the device.
      act(() => shown.current?.change({ notes: `Down to ${hp}` }))
      act(write)
      await waitFor(() => expect(JSON.stringify(localStorage)).toContain(`Down to ${hp}`))
      // The page closes only after the draft is on the device and before the fight writes, so the
      // reopened page has to compare the stored draft with a sheet that changed in its absence.
      if (page === 'closed') leave()
      await writeFromFight(hp)
      if (page === 'open') return
      ;({ result: shown, unmount: leave } = renderHook(() => useOpenSheet('ana')))
      await open()
    }
    // A hit of 9 takes the 2 temporary points and 7 of the 20 hit points, which gives 13, the
    // number the fight writes too. Counted once more, it would push the character below 13.
    await meanwhile(() => shown.current?.changeHitPoints(-9), 13)
    const hit = { hp: 13, tempHp: 0, notes: 'Down to 13' }
    await waitFor(() => expect(shown.current).toMatchObject({ isDirty: true, sheet: hit }))
    await act(() => shown.current?.save() ?? Promise.resolve())
    expect(await saved()).toMatchObject({ sheet: hit })

    // At 0 hit points death failures have a meaning. The 5 that the fight writes next ends that
    // state, so the two failures still waiting in the draft have to go while the note stays.
    await writeFromFight(0)
    await meanwhile(() => shown.current?.change({ deathFailures: 2 }), 5)
    const helpedUp = { hp: 5, deathFailures: 0, notes: 'Down to 5' }
    await waitFor(() => expect(shown.current).toMatchObject({ isDirty: true, sheet: helpedUp }))
    await act(() => shown.current?.save() ?? Promise.resolve())
    expect(await saved()).toMatchObject({ sheet: helpedUp })
  },
)

test('what can’t be saved stays, with the reason until something is mended', async () => {
  act(() => shown.current?.change({ hp: 99 }))
  // The press lands on the typed 99 and takes one temporary point, which leaves 99 and 1. It waits
  // along with the draft because the save is refused.
  act(() => shown.current?.changeHitPoints(-1))
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(shown.current).toMatchObject({ isDirty: true, sheet: { hp: 99, tempHp: 1 } })
  expect(shown.current?.error).toContain('must fit their maximums')
  // Any change to the draft clears the old reason at once, even one that is wrong in another way;
  // the next save then names the new reason.
  act(() => shown.current?.change({ maxHp: -5 }))
  expect(shown.current?.error).toBe('')
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(shown.current?.error).toBe('Maximum HP must be at least 0.')
  act(() => shown.current?.discard())
  // Discarding drops the press as well as what was typed: the temporary points are back at 2.
  expect(shown.current).toMatchObject({ isDirty: false, error: '', sheet: { hp: 20, tempHp: 2 } })
})

test('healing goes up to the maximum of a new level, also before that is saved', async () => {
  act(() => shown.current?.change({ maxHp: 33 }))
  // 20 + 12 = 32 fits only under the typed maximum of 33; measured against the stored 25, healing
  // would have stopped there.
  act(() => shown.current?.changeHitPoints(12))
  expect(shown.current).toMatchObject({ sheet: { hp: 32, maxHp: 33 } })
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(await saved()).toMatchObject({ sheet: { hp: 32, maxHp: 33 } })
})

test('what the user didn’t touch follows the campaign, and what waits is saved on top of it', async () => {
  act(() => shown.current?.change({ notes: 'Owes Ben' }))
  act(() => shown.current?.changeHitPoints(1))
  // Experience is a field that the draft doesn't hold, so the 50 points show at once beside the
  // waiting note and the press, 20 + 1 = 21.
  await act(() => runCommand({ kind: 'xp-award', unit: 'xp', rule: 'each', amount: 50, purseIds: ['ana'] }))
  expect(shown.current).toMatchObject({ isDirty: true, sheet: { xp: 50, notes: 'Owes Ben', hp: 21 } })
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(shown.current).toMatchObject({ error: '', isDirty: false, notice: 'Character saved to this campaign.' })
  expect(await saved()).toMatchObject({ sheet: { xp: 50, notes: 'Owes Ben', hp: 21 } })
})

test('coins that the DM enters, too, are there once, and others that came meanwhile are added and told of', async () => {
  const info = vi.spyOn(toast, 'info')
  // The typed total comes first, then the posting by somebody else, then the save, which has to
  // tell whether both mean the same money. A gold piece is 100 copper, so 80 gp are posted as
  // 8000.
  const enter = async (gp: number, given: number) => {
    act(() => shown.current?.change({ coins: { ...emptyCoins(), gp } }))
    await act(() => runCommand({ kind: 'post', purseId: 'ana', copper: given * 100, summary: 'Found' }))
    await act(() => shown.current?.save() ?? Promise.resolve())
    return (await saved())?.coins.gp
  }
  // The posting alone brings the purse to the typed total, so nothing is added and nobody is told.
  expect(await enter(180, 80)).toBe(180)
  expect(info).not.toHaveBeenCalled()
  // Now 180 gp are there, the user types 20 more and 5 come from elsewhere: 180 + 20 + 5 = 205.
  // This differs from the typed 200, hence the message.
  expect(await enter(200, 5)).toBe(205)
  expect(info).toHaveBeenCalledExactlyOnceWith('Somebody else changed the coins of Ana, too. There are 205 gp now.')
})

test('what the DM locks meanwhile waits apart; hits and all else go their way', async () => {
  const allow = (allowed: boolean) =>
    act(async () => {
      const edit = (one: Purse) => ({ ...one, editingAllowed: allowed })
      await changeCampaign((table) => ({ ...table, purses: table.purses.map(edit) }))
      await showNewest()
    })
  await allow(true)
  // The seat is kept outside the hook, so it has to be put back even when an expectation fails.
  onTestFinished(() => setSeat(defaultSeat))
  act(() => setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] }))
  await waitFor(() => expect(shown.current?.mayChange('species')).toBe(true))
  act(() => shown.current?.change({ species: 'Elf', notes: 'Owes Ben', maxHp: 30, hp: 30 }))
  await allow(false)
  // The locked fields leave the sheet on the screen but stay as text in `lockedOut`. The note
  // isn't among them, as a player may write it in a locked sheet.
  expect(shown.current).toMatchObject({
    isDirty: true,
    lockedOut: 'Ana\nSpecies / subrace: Elf\nCurrent HP: 30\nMaximum HP: 30',
    sheet: { species: '', hp: 20, maxHp: 25 },
  })
  await act(() => shown.current?.save() ?? Promise.resolve())
  act(() => shown.current?.changeHitPoints(-5))
  await finished()
  // The hit counts from the stored 20 and 2, not from the waiting 30: 2 temporary points and 3 hit
  // points go, which leaves 17.
  expect(await saved()).toMatchObject({ sheet: { hp: 17, tempHp: 0, notes: 'Owes Ben', species: '' } })
  await allow(true)
  expect(shown.current).toMatchObject({ isDirty: true, lockedOut: '', sheet: { species: 'Elf' } })
  await act(() => shown.current?.save() ?? Promise.resolve())
  // The typed 30 was 10 more than the 20 of that time. On top of the 17 that the hit left, this
  // gives 27 under the new maximum of 30.
  expect(await saved()).toMatchObject({ sheet: { species: 'Elf', hp: 27, maxHp: 30 } })
})

test('what a player uses of a locked sheet counts, whatever others add to it and take from it', async () => {
  const spell = (name: string, prepared = false) => {
    return { name, prepared, level: 1, description: '', formula: '', source: '' }
  }
  const things = ['shield', 'potions'].map((id) => holding({ id, name: id, purseId: 'ana', quantity: 3 }))
  const give = (fields: Partial<CharacterSheet>, holdings = things) =>
    act(async () => {
      await changeCampaign((table) => {
        return { ...table, purses: [purse({ sheet: { ...sheet, ...fields } })], holdings }
      })
      await showNewest()
    })
  await give({ slots: [{ level: 1, max: 1, used: 0 }], spells: [spell('Light')] })
  onTestFinished(() => setSeat(defaultSeat))
  act(() => setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] }))
  // Equips the shield and drinks one of three potions. Both are use rather than editing, so a
  // locked sheet takes them.
  const equipment = shown.current?.sheet.equipment.map((line) =>
    line.id === 'shield' ? { ...line, equipped: true } : { ...line, quantity: 2 },
  )
  act(() => shown.current?.change({ slots: [{ level: 1, max: 1, used: 1 }], spells: [spell('Light', true)] }))
  act(() => shown.current?.change({ equipment: equipment ?? [] }))
  // Meanwhile the shield is taken away, the potions rise to 5, and the sheet gains a slot and a
  // spell.
  await give(
    { slots: [{ level: 1, max: 2, used: 0 }], spells: [spell('Light'), spell('Web')] },
    things.slice(1).map((potions) => ({ ...potions, quantity: 5 })),
  )
  expect(shown.current).toMatchObject({ isDirty: true, lockedOut: '' })
  await act(() => shown.current?.save() ?? Promise.resolve())
  // What was used is laid over the new state: one of now two slots is spent, Light is prepared
  // beside the new Web, and 5 - 1 = 4 potions remain. Equipping the shield lapses with the shield.
  expect(shown.current).toMatchObject({ isDirty: false, error: '' })
  expect(shown.current?.sheet).toMatchObject({
    slots: [{ level: 1, max: 2, used: 1 }],
    spells: [spell('Light', true), spell('Web')],
    equipment: [{ id: 'potions', quantity: 4 }],
  })
})

test('a line of equipment is left out only while nobody has written anything in it', async () => {
  // A quantity alone counts as something written, and the line is saved under a stand-by name; the
  // untouched line beside it disappears.
  act(() => shown.current?.change({ equipment: [{ ...emptyLine, quantity: 20 }, emptyLine] }))
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(shown.current).toMatchObject({ isDirty: false, sheet: { equipment: [{ name: 'New item', quantity: 20 }] } })
})

test('what is refused keeps back no hit, and a rest saved later undoes none', async () => {
  const type = (hp: number, species: string) =>
    act(async () => {
      const before = characterSheetView((await saved()) ?? purse(), [], undefined)
      await runDeviceCommand({ kind: 'character', purseId: 'ana', before, sheet: { ...before, hp, species } })
    })
  // Typing 25 over 20 counts as 5 points gained. On the 7 that somebody else wrote meanwhile, that
  // makes 12, so their damage isn't undone.
  act(() => shown.current?.change({ hp: 25 }))
  await type(7, '')
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(await saved()).toMatchObject({ sheet: { hp: 12 } })

  act(() => shown.current?.change({ species: 'Elf' }))
  // Both sides change the species from the same empty value, which the next save refuses.
  await type(12, 'Orc')
  await act(() => shown.current?.save() ?? Promise.resolve())
  act(() => shown.current?.changeHitPoints(-3))
  // The press goes through although the draft is refused: 2 of the 3 points come off the temporary
  // ones and 1 off the 12. The species stays theirs in the campaign, and the user's own still
  // waits with its error.
  await waitFor(async () => expect(await saved()).toMatchObject({ sheet: { hp: 11, tempHp: 0, species: 'Orc' } }))
  expect(shown.current).toMatchObject({ isDirty: true, error: expect.stringContaining('“Species') })
})

test('a long rest gives back what nobody had saved as used up, and leaves all else that was written', async () => {
  const slot = { level: 1, max: 3, used: 1 }
  const open = async () => {
    ;({ result: shown, unmount: leave } = renderHook(() => useOpenSheet('ana')))
    await act(async () => void shown.current?.openDraft())
  }
  await act(async () => {
    // The campaign gets a session that has begun, as the rest is entered as time of a session, and
    // a sheet with one of three slots spent.
    await changeCampaign(({ journal, ...table }) => ({
      ...table,
      purses: [purse({ sheet: { ...sheet, slots: [slot] } })],
      journal: { ...journal, sessions: [{ id: 's', name: 'An evening', startedAt: 1 }] },
    }))
    await showNewest()
  })
  await open()
  act(() => shown.current?.change({ slots: [{ ...slot, used: 3 }], species: 'Elf' }))
  act(() => shown.current?.changeHitPoints(-9))
  // A phone ends the page, now and again while the others rest.
  const spent = { hp: 13, tempHp: 0, slots: [{ ...slot, used: 3 }], species: 'Elf' }
  // The first round reopens the page without a rest and must show all that was spent; the second
  // has the rest happen while the page is closed.
  for (const isRested of [false, true]) {
    await waitFor(() => expect(JSON.stringify(localStorage)).toContain('Elf'))
    leave()
    if (isRested) await rest()
    await open()
    // The rest outdoes the waiting hit and the waiting slots, since both were spent before it. The
    // species has nothing to do with resting and stays in the draft.
    const rested = { hp: 25, slots: [{ ...slot, used: 0 }], species: 'Elf' }
    await waitFor(() => expect(shown.current).toMatchObject({ isDirty: true, sheet: isRested ? rested : spent }))
  }
  // Spends slots in the draft once more, this time with the page open during the rest.
  act(() => shown.current?.change({ slots: [{ ...slot, used: 2 }] }))
  // On another device, the same character reaches the next level.
  const slots = [4, 2].map((max, index) => ({ level: index + 1, max, used: 0 }))
  await act(async () => {
    await changeCampaign((table) => ({ ...table, purses: [purse({ sheet: { ...sheet, slots } })] }))
    await showNewest()
  })
  await rest()
  const rested = { hp: 25, slots, species: 'Elf' }
  // The slots are those of the new level, 4 and 2, all free. Neither the old maximum of 3 nor the
  // 2 spent ones from the draft may come back.
  await waitFor(() => expect(shown.current).toMatchObject({ isDirty: true, sheet: rested }))
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(await saved()).toMatchObject({ sheet: rested })
})

async function rest() {
  // The fingerprint is taken just before each rest, because the campaign changes between the first
  // and the second one.
  const before = economyFingerprint(await readCampaign())
  const time = { hours: 8, allowDowntime: false, note: '' }
  await act(() => runCommand({ kind: 'session-time', before, rest: 'long', purseIds: ['ana'], ...time }))
}

test('first experience that somebody awards meanwhile is named, and put back it frees the rest', async () => {
  act(() => shown.current?.change({ notes: 'Owes Ben', xp: 300 }))
  await act(() => runCommand({ kind: 'xp-award', unit: 'xp', rule: 'each', amount: 50, purseIds: ['ana'] }))
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(shown.current).toMatchObject({ isDirty: true, error: expect.stringContaining('“Experience points”') })
  // Zero is what stood there before the user typed 300, so it ends their change to the field
  // instead of taking the award away. The 50 points stay and the note can be saved.
  act(() => shown.current?.change({ xp: 0 }))
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(await saved()).toMatchObject({ sheet: { xp: 50, notes: 'Owes Ben' } })
})

// Only the species and the formula of Light depend on the choice. Web from the other side and
// Sleep from the user are additions that don't clash, so both cases expect them.
test.each([
  ['theirs', { species: 'Orc', spells: [{ name: 'Light', formula: '1d6' }, { name: 'Web' }, { name: 'Sleep' }] }],
  ['mine', { species: 'Elf', spells: [{ name: 'Light', formula: '1d4' }, { name: 'Web' }, { name: 'Sleep' }] }],
] as const)('where somebody else changed the same, %s counts once that is said', async (whose, sheet) => {
  const spell = (name: string, formula = '') => {
    return { name, formula, level: 1, prepared: false, description: '', source: '' }
  }
  const type = (fields: Partial<CharacterSheet>) =>
    act(async () => {
      const before = characterSheetView((await saved()) ?? purse(), [], undefined)
      await runDeviceCommand({ kind: 'character', purseId: 'ana', before, sheet: { ...before, ...fields } })
      await showNewest()
    })
  // Light without a formula is the common starting point from which both sides then depart.
  await type({ spells: [spell('Light')] })
  const mine = { species: 'Elf', ac: 15, spells: [spell('Light', '1d4'), spell('Sleep')] }
  act(() => shown.current?.change({ ...mine, equipment: [{ ...torch, name: 'Torch' }] }))
  await type({ species: 'Orc', spells: [spell('Light', '1d6'), spell('Web')] })
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(shown.current).toMatchObject({
    isClashing: true,
    error: expect.stringContaining('“Species / subrace” (now “Orc”)'),
  })
  // Deciding settles the clash but saves nothing: the draft stays dirty until the next save.
  act(() => shown.current?.decide(whose))
  expect(shown.current).toMatchObject({ isClashing: false, isDirty: true, error: '' })
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(shown.current).toMatchObject({ isDirty: false, error: '' })
  expect(await saved()).toMatchObject({ sheet: { ...sheet, ac: 15 } })
  // The first save was refused with the torch in it, so two torches would show that it had already
  // stored a part.
  expect((await readCampaign()).holdings.filter(({ name }) => name === 'Torch')).toHaveLength(1)
})

test('presses that can’t be saved are told of on whatever screen the user went to', async () => {
  const told = vi.spyOn(toast, 'error')
  await act(async () => shown.current?.changeHitPoints(-1))
  // This press comes while the first is being saved. With the screen left and the character gone
  // from the campaign, a toast is the only place where its failure can still show.
  act(() => shown.current?.changeHitPoints(-1))
  leave()
  await changeCampaign(() => campaign({ purses: [] }))
  await waitFor(() => expect(told).toHaveBeenCalledWith(expect.stringMatching(/^Ana wasn't saved\. /)))
})

test('the page isn’t left before presses are saved', async () => {
  // `dispatchEvent` gives false once a listener has called `preventDefault`, which works only on a
  // cancelable event. False therefore means that the page is held back.
  const isLeft = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  await act(async () => shown.current?.changeHitPoints(-1))
  act(() => shown.current?.changeHitPoints(-1))
  expect(isLeft()).toBe(false)
  await finished()
  expect(isLeft()).toBe(true)
})

test('in a room that can’t be reached, the sheet is there and only typed totals wait', async () => {
  expect(shown.current?.manualAllowed).toBe(true)
  act(() => publishRoomState({ joined: true, code: 'ABCD' }))
  await act(async () => window.dispatchEvent(new Event('focus')))
  expect(shown.current).toMatchObject({ sheet: { name: 'Ana' }, isEditable: true })
  // Undefined is neither yes nor no: the room hasn't answered whether typed totals count, while
  // the sheet itself comes from this device.
  expect(shown.current?.manualAllowed).toBeUndefined()
  act(publishNoRoom)
})

test('what came at somebody else’s turn waits on, and no longer for that reason once it is over', async () => {
  const reason = "It is Ben's turn."
  const save = () => Promise.reject(new Refusal(reason))
  const refresh = () => Promise.resolve()
  // `read` looks this variable up at each call, so giving it a new value below changes the
  // campaign for the keeper.
  let now = sheet
  const open = () => {
    const kept = keepSheet({ id: 'party:ana', read: () => now, refresh, save, savedText: '', isOfCampaign: true })
    for (const stop of [kept.followConnection(), kept.openDraft()]) onTestFinished(stop)
    kept.hear(now)
    return kept
  }
  let kept = open()
  onTestFinished(publishNoRoom)
  publishRoomState({ joined: true, mine: false, who: 'Ben' })
  kept.changeHitPoints(-3)
  await kept.save()
  expect(kept.current().error).toBe(reason)
  // Dice wait for no hit.
  const given = { sheet, revision: 0, isEditable: true, manualAllowed: true, mayChange: () => true }
  expect(openSheet(kept, kept.current(), given)).toMatchObject({ isDirty: true, isWritten: false })
  publishRoomState({ mine: true, who: 'Ana' })
  // Only the reason goes with the turn; the press itself stays in the draft, unsaved.
  expect(kept.current()).toMatchObject({ error: '', draft: { taps: [-3] } })
  // Phones close pages.
  await waitFor(() => expect(JSON.stringify(localStorage)).toContain('taps'))
  kept = open()
  await waitFor(() => expect(kept.current().draft.taps).toEqual([-3]))
  // The DM has written the same hit out of the fight.
  now = { ...sheet, hp: 19, tempHp: 0 }
  kept.hear(now)
  expect(kept.current().draft).toEqual(emptyDraft)
})

test('a save that waits for the room says so for as long as it does, and then that it is done', async () => {
  const answer = roomBehind()
  // The promise is fulfilled, yet its status is pending: the command waits for the room, so the
  // keeper may not report it as saved.
  const save = () => Promise.resolve({ status: 'pending', commandId: 'waits' } as const)
  const refresh = () => Promise.resolve()
  const kept = keepSheet({ id: 'party:ana', read: () => sheet, refresh, save, savedText: 'Saved.', isOfCampaign: true })
  onTestFinished(kept.followConnection())
  kept.changeHitPoints(-1)
  await kept.save()
  expect(kept.current().notice).toMatch(/^Not confirmed by the room yet/)
  answer()
  expect(kept.current().notice).toBe('Saved.')
})

test('what an earlier page left unsaved comes back to the sheet, but for what it says by now', async () => {
  const begin = () => act(async () => void shown.current?.openDraft())
  await begin()
  act(() => shown.current?.change({ notes: 'Owes Ben', species: 'Elf' }))
  await waitFor(() => expect(JSON.stringify(localStorage)).toContain('Owes Ben'))
  leave()
  const table = await readCampaign()
  const before = characterSheetView(table.purses[0] ?? purse(), table.holdings, undefined)
  // Somebody else saves the very species that the closed page had left in its draft.
  await act(() => runCommand({ kind: 'character', purseId: 'ana', before, sheet: { ...before, species: 'Elf' } }))
  ;({ result: shown, unmount: leave } = renderHook(() => useOpenSheet('ana')))
  await begin()
  await waitFor(() => expect(shown.current).toMatchObject({ isBroughtBack: true, sheet: { notes: 'Owes Ben' } }))
  act(() => shown.current?.change({ notes: '' }))
  // Emptying the note leaves nothing to save. That shows that the species was dropped from the
  // draft when it was brought back, as the campaign already had it.
  expect(shown.current?.isDirty).toBe(false)
})

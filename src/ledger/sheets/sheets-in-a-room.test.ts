/*
 * Plays a shared campaign through a test server and checks that sheet changes and rolls from
 * several sides end in one consistent character. `openRoom` starts the server and shares a
 * campaign with one character; `sheetsOf` then loads the ledger inside a window and hands out the
 * stored purse, the kept sheet and the router. Since `sheetsOf` gets the modules of the window
 * loaded last, it has to be called after that window is opened or reloaded. Changes go through the
 * kept sheet, or are queued directly as the DM's commands.
 */
import { expect, onTestFinished, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { openWindow, type TestWindow } from '#rooms/testing/open-window.ts'
import { shareCampaign } from '#rooms/testing/share-campaign.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer } from '../../../server/testing/test-server.ts'

const sheet = { ...blankCharacterSheet(), name: 'Ana', hp: 20, maxHp: 25 }
const request = { id: 'party:ana', requestKey: 'a-press-of-the-button', kind: 'initiative' } as const

async function openRoom(mode: 'live' | 'turns') {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const dm = await openWindow(server.app, await signUp(server))
  await shareCampaign(dm, campaign({ purses: [purse({ sheet })] }), mode)
  return { server, dm }
}

/** The ledger as the window that was loaded last has it. */
const sheetsOf = (window: TestWindow) =>
  window.run(async () => {
    const [{ followCampaign, showNewest, getSnapshot }, { keepPartySheet }, { SheetRouter }] = await Promise.all([
      import('../snapshot.ts'),
      import('./use-open-sheet.ts'),
      import('./sheet-router.ts'),
    ])
    onTestFinished(followCampaign())
    await showNewest()
    // A function, so that each check reads the snapshot of that moment and not the one from before
    // a save.
    const stored = () => getSnapshot().table?.purses[0]
    return { stored, kept: keepPartySheet('ana'), ask: SheetRouter }
  })

test('a player’s presses and rolls meet what the DM does to the same character', async () => {
  const { server, dm } = await openRoom('live')
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  const window = await openWindow(server.app)
  // The code is given in lower case, and joining has to work with it all the same.
  await window.run(({ joinRoom }) =>
    joinRoom(`${code.toLowerCase()}.${inviteSession}`, { purseId: 'ana', name: 'Kim' }),
  )
  const { stored, kept, ask } = await sheetsOf(window)

  // The same kind of command that the router sends for a save, but queued without the kept sheet:
  // hit points go from 20 to 10.
  const wounded = { kind: 'character', purseId: 'ana', before: sheet, sheet: { ...sheet, hp: 10 } } as const
  await dm.run(({ queueRoomCommand }) => queueRoomCommand(wounded))
  await window.run(async () => {
    kept.changeHitPoints(-1)
    await kept.save()
    expect(kept.current()).toMatchObject({ error: '', notice: 'Character saved to this campaign.' })
    // The player's hit counts from the DM's 10 and gives 9; counted from the first 20 it would be
    // 19. The two saves make revision 2.
    expect(stored()).toMatchObject({ sheetRevision: 2, sheet: { hp: 9 } })

    const roll = await ask('sheets/roll', { ...request, revision: 2 })
    expect(roll).toMatchObject({ character: 'Ana', actor: 'Kim', source: 'server' })
    // The same request key gives the first roll back instead of new dice, so the log below holds
    // one roll.
    expect(await ask('sheets/roll', { ...request, revision: 2 })).toEqual(roll)
    expect(await ask('sheets/log', { id: 'party:ana' })).toEqual({ rolls: [roll], more: false })
  })

  // A save against what the DM has just done is still the same roll; with another score, it isn't.
  const tired = { ...wounded, before: { ...sheet, hp: 9 }, sheet: { ...sheet, hp: 9, conditions: 'Poisoned' } }
  await dm.run(({ queueRoomCommand }) => queueRoomCommand(tired))
  // A new key, as the old one would bring back the earlier roll. Revision 2 is already behind the
  // DM's change of conditions, which doesn't touch initiative.
  const ran = { ...request, requestKey: 'another-press-of-it', revision: 2 }
  await window.run(async () => expect(await ask('sheets/roll', ran)).toMatchObject({ character: 'Ana' }))
  const slowed = { ...tired, before: tired.sheet, sheet: { ...tired.sheet, initiative: -2 } }
  await dm.run(({ queueRoomCommand }) => queueRoomCommand(slowed))
  // Revision 3 is the one before initiative became -2, so this roll would use a score that no
  // longer holds.
  const late = { ...request, requestKey: 'a-third-press-of-it', revision: 3 }
  await window.run(() => expect(ask('sheets/roll', late)).rejects.toThrow('Reload your character'))

  // The same hit from both is two hits.
  const hit = { ...wounded, before: slowed.sheet, sheet: { ...slowed.sheet, hp: 8 } }
  await dm.run(({ queueRoomCommand }) => queueRoomCommand(hit))
  await window.run(async () => {
    kept.changeHitPoints(-1)
    await kept.save()
    expect(kept.current().error).toBe('')
    // The DM goes from 9 to 8 and the player takes off one more, which makes 7. Had the player's
    // hit been sent as a target of 8, one of the two would be lost.
    expect(stored()).toMatchObject({ sheet: { hp: 7 } })
  })
})

test('a roll in one’s own turn follows what was changed in it, and the turn goes on', async () => {
  const { dm } = await openRoom('turns')
  await dm.reload()
  const { kept, ask } = await sheetsOf(dm)
  await dm.run(async ({ getRoomState }) => {
    kept.change({ notes: 'Owes Ben' })
    await kept.save()
    expect(kept.current().notice).toBe('Character changes saved in your pending turn. Submit the turn to share them.')
    // Revision 1 is the one that the save above made, although the turn hasn't been submitted yet.
    expect(await ask('sheets/roll', { ...request, revision: 1 })).toMatchObject({ character: 'Ana' })
    expect(getRoomState()).toMatchObject({ mine: true, pending: 0 })
  })
})

test.each([
  ['a broken line', 'cut'],
  ['a room that is out of order', 'fault'],
] as const)('what %s keeps back is saved on the device, and nothing is left to do for its screen', async (_, line) => {
  const { dm } = await openRoom('live')
  await dm.reload()
  const { stored, kept } = await sheetsOf(dm)
  await dm.run(async ({ getRoomState }) => {
    // Cut only now, since sharing, reloading and showing the campaign need a working line.
    dm.line = line
    kept.changeHitPoints(-1)
    kept.change({ notes: 'Owes Ben' })
    await kept.save()
    expect(kept.current()).toMatchObject({ error: '', notice: expect.stringMatching(/^Not confirmed by the room yet/) })
    expect(kept.current().draft).toMatchObject({ taps: [], to: {} })
    // The hit (20 to 19) and the note wait together as one pending command, and the device already
    // shows both.
    expect([stored()?.sheet, getRoomState().pending]).toMatchObject([{ hp: 19, notes: 'Owes Ben' }, 1])
  })
})

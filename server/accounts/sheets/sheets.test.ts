import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { SentPath, SentTo } from '#contract/accounts/account-operations.ts'
import type { CharacterImport } from '#contract/accounts/sheets.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { connectDatabase } from '../../database/connect.ts'
import { readSettings } from '../../settings.ts'
import { assignedSheet } from '../../rooms/assigned-sheets.ts'
import { host, join, read, signUp, type TestSeat } from '../../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../../testing/test-server.ts'

const portrait = `data:image/png;base64,iVBORw0KGgo${'A'.repeat(20_001)}`
const coins = { cp: 0, sp: 0, ep: 0, gp: 99, pp: 0 }
const mira: CharacterSheet = {
  ...blankCharacterSheet(),
  name: 'Mira',
  portrait,
  hp: 7,
  maxHp: 9,
  coins,
  equipment: [{ name: 'Rope', quantity: 2, notes: '', weight: 10, equipped: false }],
}

const nobodys = 'This character is neither in your account nor in your campaigns. Refresh the list.'
const noSeat = 'Your account has no seat in this campaign. Refresh the page.'

describe.each(testDatabases)('characters of accounts on %s', (database) => {
  let server: TestServer
  beforeAll(async () => {
    server = await startTestServer(database)
  })
  afterAll(() => server.close())

  /** Asks for somebody; a refusal throws its sentence. */
  const asker = (token: string) =>
    async function ask<Path extends SentPath>(path: Path, body: SentTo<Path>) {
      const { status, answer } = await server.ask(path, { token, body })
      if (status !== 200) throw new Error((answer as { error: string }).error)
      return answer
    }
  const listOf = async (token: string) => (await server.ask('sheets', { token })).answer

  /** A DM with a campaign, and Kim at the table, who keeps Mira with an account. */
  const sit = async ({ turns = false } = {}) => {
    const tokens = { dm: await signUp(server), kim: await signUp(server, 'Kim'), stranger: await signUp(server, 'Eve') }
    const purses = [
      purse({ coins: { ...coins, gp: 3 }, portrait: '/art/hero.webp' }),
      purse({ id: 'ben', name: 'Ben' }),
    ]
    const seat = await host(server, campaign({ purses, holdings: [holding({ purseId: 'ana' })] }), {
      token: tokens.dm,
      turns,
    })
    const player = await join(server, seat, 'ana', {}, tokens.kim)
    const [dm, kim] = [asker(tokens.dm), asker(tokens.kim)]
    const { id } = await kim('sheets/save', { sheet: mira })
    return { tokens, seat, player, dm, kim, id, code: seat.code }
  }
  const request = ({ id, code }: { id: string; code: string }, revision = 0, requestKey: string = randomUUID()) => ({
    requestKey,
    id,
    code,
    revision,
    purseId: code && 'ana',
  })
  const waiting = async (ask: ReturnType<typeof asker>, code: string) => {
    const { requests } = await ask('sheets/imports', { code })
    return requests.filter(({ status }) => status === 'pending')
  }
  const anaOf = async (seat: TestSeat) => {
    const { table } = await read(server, seat)
    const { purses, holdings } = table as ReturnType<typeof campaign>
    return { ana: purses.find(({ id }) => id === 'ana'), holdings }
  }

  test('a picture from before there was a limit keeps nobody from saving the rest', async () => {
    const ask = asker(await signUp(server))
    const { id } = await ask('sheets/save', { sheet: mira })
    const earlier = { ...mira, portrait: 'data:image/png;base64,R0lGODlh' }
    const { db } = await connectDatabase(readSettings(server.settings).databaseUrl)
    await db
      .updateTable('accountCharacter')
      .set({ sheet: JSON.stringify(earlier) })
      .where('id', '=', id)
      .execute()
    await db.destroy()
    const { revision } = await ask('sheets/save', { id, revision: 0, sheet: { ...earlier, hp: 3 } })
    const other = { ...earlier, portrait: 'data:image/png;base64,R0lGODdh' }
    await expect(ask('sheets/save', { id, revision, sheet: other })).rejects.toThrow('This picture is too large.')
  })

  test('a character comes into a campaign with the DM’s consent, once, and leaves it with its sheet', async () => {
    const { seat, dm, kim, id, code, tokens } = await sit()
    const before = await anaOf(seat)
    const asked = request({ id, code })
    expect(await kim('sheets/assign', asked)).toEqual({ pending: true })
    expect(await kim('sheets/assign', asked)).toEqual({ pending: true })
    expect(await anaOf(seat)).toEqual(before)
    const [wish] = await waiting(dm, code)
    expect(wish).toMatchObject({ purse_id: 'ana', target_revision: 0, body: { name: 'Mira', portrait } })
    const approve = () => dm('sheets/review-import', { id: wish?.id ?? '', decision: 'approved' })
    await approve()
    const { ana, holdings } = await anaOf(seat)
    expect(ana).toMatchObject({ name: 'Mira', portrait, coins: { gp: 3 }, sheet: { hp: 7 }, sheetRevision: 1 })
    expect(holdings).toEqual(before.holdings)

    const { revision } = await read(server, seat)
    await approve()
    expect((await read(server, seat)).revision).toBe(revision)
    await expect(dm('sheets/review-import', { id: wish?.id ?? '', decision: 'denied' })).rejects.toThrow(
      'decided before',
    )

    // From here on it is the campaign's character, on every device.
    const detail = await kim('sheets/detail', { id })
    expect(detail).toMatchObject({ campaign_code: code, purse_id: 'ana', revision: 1, body: { coins: { gp: 3 } } })
    const save = { id, before: detail.body, sheet: { ...detail.body, hp: 5 }, requestKey: randomUUID() }
    for (let time = 0; time < 2; time += 1) expect(await kim('sheets/save', save)).toMatchObject({ revision: 2 })
    expect((await anaOf(seat)).ana?.sheet?.hp).toBe(5)
    const { assignmentRevision = 0 } = detail
    await expect(kim('sheets/assign', request({ id, code }, assignmentRevision))).rejects.toThrow(
      'one campaign at a time',
    )
    expect((await listOf(tokens.kim)).characters).toMatchObject([{ body: { name: 'Mira' }, campaign_code: code }])

    const free = request({ id, code: '' }, assignmentRevision)
    for (let time = 0; time < 2; time += 1) expect(await kim('sheets/assign', free)).toEqual({})
    const freed = await kim('sheets/detail', { id })
    expect(freed).toMatchObject({ campaign_code: '', editable: true, body: { hp: 5, portrait } })
    // The campaign keeps its money and items, and the account has its own again.
    expect(freed.body).toMatchObject({ coins: mira.coins, equipment: mira.equipment })
    expect((await anaOf(seat)).ana).toMatchObject({ name: 'Mira', sheet: { hp: 5 } })
    expect((await anaOf(seat)).ana).not.toHaveProperty('profileId')
  })

  test('the DM approves what was seen, and nothing that changed since', async () => {
    const { dm, kim, id, code, seat } = await sit()
    await kim('sheets/assign', request({ id, code }))
    const decide = (wish: CharacterImport | undefined) =>
      dm('sheets/review-import', { id: wish?.id ?? '', decision: 'approved' })
    const [seen] = await waiting(dm, code)
    await kim('sheets/save', { id, revision: 0, sheet: { ...mira, hp: 1 } })
    await expect(decide(seen)).rejects.toThrow('The player changed this character meanwhile.')
    const [newer] = await waiting(dm, code)
    await server.call('submitCloudBatch', {
      ...seat,
      batchId: randomUUID(),
      commands: [{ id: randomUUID(), kind: 'portrait', purseId: 'ana', portrait: '/art/elf.webp' }],
    })
    await expect(decide(newer)).rejects.toThrow('This character changed since submission.')
    expect((await anaOf(seat)).ana?.name).toBe('Ana')
    // A new wish takes the place of the old one.
    await kim('sheets/assign', request({ id, code }, 1))
    const [last, ...more] = await waiting(dm, code)
    expect(more).toEqual([])
    await decide(last)
    expect((await anaOf(seat)).ana).toMatchObject({ name: 'Mira', sheet: { hp: 1 } })
  })

  test('the room tells at once who has something to decide, or an answer to read', async () => {
    const { dm, kim, id, code, seat, player } = await sit()
    const ben = await join(server, seat, 'ben', {}, await signUp(server, 'Ben'))
    const told = async () => {
      const answers = await Promise.all([seat, player, ben].map((each) => read(server, each)))
      return [answers[0]?.revision ?? 0, answers.map(({ waitingImports }) => waitingImports)] as const
    }
    let [known, counts] = await told()
    expect(counts).toEqual([0, 0, 0])
    const hears = async (expected: number[]) => {
      const [revision, now] = await told()
      expect(now).toEqual(expected)
      // A poll brings nothing while the revision stays.
      expect(revision).toBeGreaterThan(known)
      known = revision
    }
    await kim('sheets/assign', request({ id, code }))
    await hears([1, 1, 0])
    const [wish] = await waiting(dm, code)
    await dm('sheets/review-import', { id: wish?.id ?? '', decision: 'denied' })
    await hears([0, 0, 0])
    await kim('sheets/assign', request({ id, code }))
    await hears([1, 1, 0])
    await kim('sheets/assign', request({ id, code: '' }))
    await hears([0, 0, 0])
  })

  test.each(['leave', 'close'])('whoever has to %s keeps the sheet as it was last', async (how) => {
    const { dm, kim, id, code, seat, player } = await sit()
    await kim('sheets/assign', request({ id, code }))
    const [wish] = await waiting(dm, code)
    await dm('sheets/review-import', { id: wish?.id ?? '', decision: 'approved' })
    const { body } = await kim('sheets/detail', { id })
    await kim('sheets/save', { id, before: body, sheet: { ...body, notes: 'Owes Ben a horse.' } })
    if (how === 'close') await server.call('closeCloudRoom', seat)
    else await server.call('actOnCloudSeat', { ...player, action: 'leave', seatId: player.seatId })
    const left = await kim('sheets/detail', { id })
    expect(left).toMatchObject({ editable: false, body: { notes: 'Owes Ben a horse.' } })
    expect(left.assignmentError).not.toBe('')
    await kim('sheets/assign', request({ id, code: '' }, left.revision))
    expect(await kim('sheets/detail', { id })).toMatchObject({ editable: true, body: { notes: 'Owes Ben a horse.' } })
  })

  test('a lost answer neither loses nor doubles a save or a roll', async () => {
    const { kim, id, tokens } = await sit()
    const created = { sheet: mira, requestKey: randomUUID() }
    const twice = await Promise.all([kim('sheets/save', created), kim('sheets/save', created)])
    expect(twice[0]).toEqual(twice[1])
    expect((await listOf(tokens.kim)).characters).toHaveLength(2)

    const { body: opened } = await kim('sheets/detail', { id })
    const save = { id, revision: 0, before: opened, sheet: { ...opened, hp: 6 }, requestKey: randomUUID() }
    for (const answer of await Promise.all([kim('sheets/save', save), kim('sheets/save', save)]))
      expect(answer).toMatchObject({ revision: 1 })
    // A hit on another device, perhaps without a connection, counts from there.
    const hit = { ...save, sheet: { ...opened, hp: opened.hp - 1 }, requestKey: randomUUID() }
    expect(await kim('sheets/save', hit)).toMatchObject({ revision: 2 })
    // Another device that has the sheet open saves what it changed there on top.
    const elsewhere = { id, revision: 0, before: opened, sheet: { ...opened, notes: 'Owes Ben a horse.' } }
    expect(await kim('sheets/save', elsewhere)).toMatchObject({ revision: 3 })
    const { body } = await kim('sheets/detail', { id })
    expect(body).toMatchObject({ hp: 5, notes: 'Owes Ben a horse.', equipment: mira.equipment })

    const roll = { id, revision: 3, kind: 'custom' as const, formula: '40d1000', requestKey: randomUUID() }
    const rolls = await Promise.all([kim('sheets/roll', roll), kim('sheets/roll', roll)])
    await kim('sheets/save', { id, revision: 3, sheet: mira })
    rolls.push(await kim('sheets/roll', roll))
    for (const answer of rolls) expect(answer).toEqual(rolls[0])
    await expect(kim('sheets/roll', { ...roll, requestKey: randomUUID() })).rejects.toThrow('Reload your character')
    expect(await kim('sheets/log', { id })).toEqual({ rolls: [rolls[0]], more: false })
  })

  test('the DM decides whether typed totals count', async () => {
    const { dm, kim, code, player } = await sit()
    const campaignId = `campaign:${code}:ana`
    const typed = () =>
      kim('sheets/roll', {
        id: campaignId,
        revision: 0,
        requestKey: randomUUID(),
        kind: 'custom',
        formula: '1d20',
        manual: true,
        total: 12,
      })
    expect(await typed()).toMatchObject({ total: 12, source: 'manual' })
    await dm('sheets/policy', { code, allowed: false })
    await expect(typed()).rejects.toThrow('The DM has disabled manual rolls for this campaign.')
    expect(await read(server, player)).toMatchObject({ manualAllowed: false })
    expect(await server.call('rollCampaignCharacter', { ...player, purseId: 'ana', policy: true })).toEqual({
      manualAllowed: false,
    })
    expect(await dm('sheets/campaign', { code })).toMatchObject({
      manualAllowed: false,
      characters: [{ id: 'ana' }, { id: 'ben' }],
    })
    expect((await dm('sheets/log', { code })).rolls).toHaveLength(1)
    await expect(kim('sheets/policy', { code, allowed: true })).rejects.toThrow('Only the DM can perform this action.')
  })

  test('in a campaign that is played in turns, a save waits for the end of the turn', async () => {
    const { dm, kim, code, seat } = await sit({ turns: true })
    const save = async (ask: typeof dm) => {
      const id = `campaign:${code}:ana`
      const { body } = await ask('sheets/detail', { id })
      return ask('sheets/save', { id, before: body, sheet: { ...body, hp: 0 } })
    }
    expect(await save(dm)).toMatchObject({ status: 'pending' })
    await expect(save(kim)).rejects.toThrow("It is the DM's turn.")
    expect((await read(server, seat)).seats[0]?.pending).toBe(1)
  })

  test('nobody learns or changes anything of what belongs to others', async () => {
    const { tokens, dm, kim, id, code, seat } = await sit()
    await kim('sheets/assign', request({ id, code }))
    const [wish] = await waiting(dm, code)
    const told = async () => [await kim('sheets/detail', { id }), await waiting(dm, code), await anaOf(seat)]
    const before = await told()
    const inCampaign = `campaign:${code}:ana`
    const roll = { revision: 0, kind: 'custom' as const, formula: '1d20', requestKey: randomUUID() }
    const tries: [SentPath, (id: string, code: string, wish: string) => unknown][] = [
      ['sheets/detail', (one) => ({ id: one })],
      ['sheets/save', (one) => ({ id: one, revision: 0, sheet: mira, before: mira })],
      ['sheets/assign', (one, at) => ({ ...request({ id: one, code: at }) })],
      ['sheets/roll', (one) => ({ id: one, ...roll })],
      ['sheets/log', (one) => ({ id: one })],
      ['sheets/log', (_, at) => ({ code: at })],
      ['sheets/campaign', (_, at) => ({ code: at })],
      ['sheets/policy', (_, at) => ({ code: at, allowed: false })],
      ['sheets/imports', (_, at) => ({ code: at })],
      ['sheets/review-import', (_, _at, asked) => ({ id: asked, decision: 'approved' })],
    ]
    const heard = async (token: string, [path, body]: (typeof tries)[number], ids: [string, string, string]) => {
      const { status, answer } = await server.ask(path, { token, body: body(...ids) })
      return [status, answer]
    }
    for (const each of tries)
      for (const one of [id, inCampaign]) {
        const foreign = await heard(tokens.stranger, each, [one, code, wish?.id ?? ''])
        const unknown = one === id ? 'nobody' : 'campaign:AAAAAAAA:ana'
        expect(foreign).toEqual(await heard(tokens.stranger, each, [unknown, 'AAAAAAAA', 'nothing.0']))
        expect(foreign[0]).toBeGreaterThan(399)
        // Signed out, a guest's seat in the room opens nothing either.
        expect((await heard('', each, [one, code, wish?.id ?? '']))[0]).toBe(401)
      }
    expect(await told()).toEqual(before)
    // The DM doesn't read what a player keeps outside of the campaign, and players don't read each other's sheets.
    await expect(dm('sheets/detail', { id })).rejects.toThrow(nobodys)
    await expect(kim('sheets/detail', { id: `campaign:${code}:ben` })).rejects.toThrow(nobodys)
    await expect(asker(tokens.stranger)('sheets/log', { code })).rejects.toThrow(noSeat)
    await expect(kim('sheets/review-import', { id: wish?.id ?? '', decision: 'approved' })).rejects.toThrow(
      'Only the DM',
    )
  })
})

test('a character comes home under its own name, whatever told it from namesakes in the campaign', () => {
  const nameOf = (name: string) => assignedSheet(campaign({}), purse({ name }), JSON.stringify(mira)).name
  expect(['Mira', 'Mira 2', 'Mira the Old'].map(nameOf)).toEqual(['Mira', 'Mira', 'Mira the Old'])
})

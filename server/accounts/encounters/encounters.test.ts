import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { SentPath, SentTo } from '#contract/accounts/account-operations.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { host, join, read, signUp, type TestSeat } from '../../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../../testing/test-server.ts'

const ambush: Encounter = { ...newEncounter(), name: 'Ambush' }
const nobodys = 'neither in your account nor in your campaigns'
const closed = 'Reopen this campaign before changing its encounters.'
const changedElsewhere = 'Encounter changed in another tab.'

describe.each(testDatabases)('encounters on %s', (database) => {
  let server: TestServer
  let other: TestServer
  beforeAll(async () => {
    server = await startTestServer(database)
    other = await startTestServer(database, server.settings)
  })
  afterAll(async () => {
    await other.close()
    await server.close()
  })

  /** Asks for somebody; a refusal throws its sentence. */
  const asker = (token: string, at = server) =>
    async function ask<Path extends SentPath>(path: Path, body: SentTo<Path>) {
      const { status, answer } = await at.ask(path, { token, body })
      if (status !== 200) throw new Error((answer as { error: string }).error)
      return answer
    }
  const listOf = async (token: string) => (await server.ask('encounters', { token })).answer

  /** A DM with a campaign, a player at the table, and somebody else. */
  const sit = async ({ turns = false } = {}) => {
    const tokens = { dm: await signUp(server), kim: await signUp(server, 'Kim'), eve: await signUp(server, 'Eve') }
    const purses = [purse({ copper: 0 }), purse({ id: 'ben', name: 'Ben', copper: 0 })]
    const seat = await host(server, campaign({ purses }), { token: tokens.dm, turns })
    const player = await join(server, seat, 'ana', {}, tokens.kim)
    return { tokens, seat, player, code: seat.code, dm: asker(tokens.dm) }
  }
  const fighting = async (seat: TestSeat) => {
    const { revision, encounterActive } = await read(server, seat)
    const poll = { ...seat, knownRevision: revision, knownSeatId: seat.seatId }
    expect(await server.call('pollCloudRoom', poll)).toMatchObject({ unchanged: true, encounterActive })
    return encounterActive
  }

  test('a campaign’s encounters are its DM’s alone, an account’s own nobody else’s', async () => {
    const { tokens, code, dm } = await sit()
    for (const place of ['personal', code]) {
      const create = { code: place, id: randomUUID(), encounter: ambush }
      const { id } = await dm('encounters/create', create)
      expect(await dm('encounters/create', create)).toEqual({ id })
      await expect(dm('encounters/create', { ...create, encounter: newEncounter() })).rejects.toThrow(
        'Another encounter',
      )
      expect(await dm('encounters/detail', { id })).toMatchObject({ code: place, body: ambush, revision: 0 })
      for (const token of [tokens.kim, tokens.eve]) {
        const stranger = asker(token)
        await expect(stranger('encounters/detail', { id })).rejects.toThrow(nobodys)
        await expect(stranger('encounters/log', { id })).rejects.toThrow(nobodys)
        await expect(stranger('encounters/save', { id, revision: 0, encounter: ambush })).rejects.toThrow(nobodys)
        await expect(stranger('encounters/remove', { id })).rejects.toThrow(nobodys)
        await expect(stranger('encounters/create', { ...create, code })).rejects.toThrow('no seat in this campaign')
      }
    }
    const { campaigns, encounters } = await listOf(tokens.dm)
    expect(campaigns.map((place) => place.code)).toEqual(['personal', code])
    expect(encounters.map((row) => [row.code, row.name])).toEqual([
      [code, 'Ambush'],
      ['personal', 'Ambush'],
    ])
    expect(await listOf(tokens.kim)).toMatchObject({ campaigns: [{ code: 'personal' }], encounters: [] })
    await dm('encounters/remove', { id: encounters[0]?.id ?? '' })
    expect((await listOf(tokens.dm)).encounters).toHaveLength(1)
  })

  test('it is played from two servers, and the table hears that a fight is on', async () => {
    const { seat, player, tokens, code, dm } = await sit()
    // Two servers in one process can't write the embedded database at once: each would wait for the other.
    const atOnce = asker(tokens.dm, database === 'postgres' ? other : server)
    const elsewhere = asker(tokens.dm, other)
    const { id } = await dm('encounters/create', { code, encounter: ambush })
    expect(await fighting(player)).toBe(false)
    const { revision } = await read(server, seat)
    await dm('encounters/start', { id, revision: 0 })
    expect(await fighting(player)).toBe(true)
    expect((await read(server, seat)).revision).toBe(revision)

    // Both began from the same revision: one is merged, and the other has nothing to merge by.
    await elsewhere('encounters/save', { id, revision: 1, encounter: { ...ambush, round: 2 } })
    const mine = { ...ambush, notes: 'At the ford' }
    await expect(dm('encounters/save', { id, revision: 1, encounter: mine })).rejects.toThrow(changedElsewhere)
    await dm('encounters/save', { id, revision: 1, encounter: mine, before: ambush })
    expect((await dm('encounters/detail', { id })).body).toMatchObject({ round: 2, notes: 'At the ford' })

    const roll = { id, revision: 3, requestKey: randomUUID() }
    const rolls = await Promise.all([dm('encounters/roll', roll), atOnce('encounters/roll', roll)])
    expect(rolls[0]).toEqual(rolls[1])
    await dm('encounters/roll', { ...roll, requestKey: randomUUID() })
    expect((await dm('encounters/log', { id })).rolls.map(({ seq }) => seq)).toEqual([2, 1])
    expect((await dm('encounters/log', { id, before: 2 })).rolls).toEqual([rolls[0]])
    await dm('encounters/conclude', { id, revision: 3 })
    expect(await fighting(player)).toBe(false)
  })

  test('a closed campaign’s encounters can be read, and nothing more', async () => {
    const { seat, tokens, code, dm } = await sit()
    const { id } = await dm('encounters/create', { code, encounter: ambush })
    await server.call('closeCloudRoom', seat)
    expect(await dm('encounters/detail', { id })).toMatchObject({ readOnly: true, body: ambush })
    expect((await listOf(tokens.dm)).campaigns).toMatchObject([{ code: 'personal' }, { code, closed: true }])
    for (const change of [
      dm('encounters/create', { code }),
      dm('encounters/save', { id, revision: 0, encounter: ambush }),
      dm('encounters/roll', { id, revision: 0, requestKey: randomUUID() }),
      dm('encounters/remove', { id }),
    ])
      await expect(change).rejects.toThrow(closed)
  })
})

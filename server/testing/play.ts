import { randomUUID } from 'node:crypto'
import {
  historyProtocol,
  type RoomResponse,
  type SeatCredential,
  tabletopProtocol,
} from '#contract/rooms/room-answers.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { nameOwner } from '../accounts/administration.ts'
import { connectDatabase } from '../database/connect.ts'
import { readSettings } from '../settings.ts'
import type { AskedServer, TestServer } from './test-server.ts'

/** A device at the table, as far as the server can tell. */
export interface TestSeat {
  code: string
  token: string
  tabletopProtocol: number
  seatId: string
  sessionId: string
}

let people = 0

/** Somebody with an account of their own; gives the token of its session. */
export async function signUp(server: AskedServer, name = 'Ann'): Promise<string> {
  people += 1
  const body = { email: `${name}-${people}@example.org`, password: 'correct horse battery', name }
  const { token } = await server.ask('auth/sign-up/email', { body, from: `198.51.100.${people % 250}` })
  return token
}

/** The owner of the site. */
export async function signUpOwner(server: TestServer): Promise<string> {
  const token = await signUp(server, 'Olga')
  const { answer } = await server.ask('library', { token })
  const { db } = await connectDatabase(readSettings(server.settings).databaseUrl)
  await nameOwner(db, answer.user.email)
  await db.destroy()
  return token
}

/** Puts a campaign online; everybody may act at once unless it is played in turns. */
export async function host(server: AskedServer, table: CampaignTable, { token = '', turns = false } = {}) {
  const account = token || (await signUp(server))
  const room = await server.call('createCloudRoom', { name: 'Dungeon master', table }, { token: account })
  const dm: TestSeat = { ...room, tabletopProtocol: 34 }
  if (!turns) await server.call('setCloudRoomMode', { ...dm, live: true })
  return dm
}

export async function join(server: AskedServer, dm: TestSeat, purseId: string, fields = {}, token?: string) {
  const { code, sessionId } = dm
  const seat = await server.call(
    'joinCloudRoom',
    { code, sessionId, purseId, name: `${purseId}'s player`, ...fields },
    { token },
  )
  return { ...seat, code, tabletopProtocol: 34 } satisfies TestSeat
}

/** The room as a seat sees it, in one piece. */
export function read(server: AskedServer, seat: TestSeat): Promise<RoomResponse> {
  return server.call('readCloudRoom', { ...seat, unsectioned: true })
}

/** The campaign as a seat may read it, with all that lies longer back. */
export async function readWhole(server: Pick<TestServer, 'call'>, seat: SeatCredential): Promise<CampaignTable> {
  const { table, history } = await server.call('readCloudRoom', { ...seat, tabletopProtocol, unsectioned: true })
  const { ledger, notes, journal, ...rest } = table as CampaignTable
  const ask = { ...seat, tabletopProtocol: historyProtocol }
  const whole = { ledger: [...ledger] as unknown[], notes: [...notes] as unknown[] }
  for (const list of ['ledger', 'notes'] as const) {
    let before = history?.[list] ?? null
    while (before !== null) {
      const answer = await server.call('readCloudRoomHistory', { ...ask, list, before, held: [] })
      const [page] = 'pages' in answer ? answer.pages : []
      if (!page?.items) throw new Error('A page of earlier history is gone.')
      whole[list].push(...page.items)
      before = page.prev
    }
  }
  const reports: CampaignReport[] = []
  for (const report of journal.reports ?? []) {
    const answer = report.deferred && (await server.call('readCloudRoomHistory', { ...ask, report: report.id }))
    reports.push(answer && 'value' in answer ? answer.value : report)
  }
  return {
    ...rest,
    ...(whole as Pick<CampaignTable, 'ledger' | 'notes'>),
    journal: { ...journal, ...(journal.reports && { reports }) },
  }
}

/** Sends commands, each under an id of its own, as one batch. */
export function send(server: AskedServer, seat: TestSeat, commands: readonly object[], how: object = {}) {
  const list = commands.map((command) => ({ id: randomUUID(), ...command }))
  return server.call('submitCloudBatch', { ...seat, batchId: randomUUID(), commands: list, ...how })
}

/** What a device keeps of the views that it got. */
export class HeldSections {
  readonly texts = new Map<string, string>()

  get hashes(): string[] {
    return [...this.texts.keys()]
  }

  /** Puts a view together from its parts, after those that the device lacks were fetched. */
  async assemble(server: Pick<TestServer, 'call'>, seat: TestSeat, { viewSections }: RoomResponse): Promise<object> {
    const { entries = [], data = {} } = viewSections ?? {}
    for (const [hash, text] of Object.entries(data)) this.texts.set(hash, text)
    const hashes = [...new Set(entries.map(({ h }) => h))].filter((hash) => !this.texts.has(hash))
    if (hashes.length > 0) {
      const { sections, missing } = await server.call('readCloudRoomSections', { ...seat, hashes })
      if (missing.length > 0) throw new Error('A part of the view is gone.')
      for (const [hash, text] of Object.entries(sections)) this.texts.set(hash, text)
    }
    const table: Record<string, unknown> = {}
    const journal: Record<string, unknown> = {}
    for (const { h, p, c } of entries) {
      const [member = '', section] = p
      const [parent, name] = section === undefined ? [table, member] : [journal, section]
      const value: unknown = JSON.parse(this.texts.get(h) ?? '')
      parent[name] =
        c === undefined ? value : [...((parent[name] as unknown[] | undefined) ?? []), ...(value as unknown[])]
    }
    return { ...table, journal }
  }
}

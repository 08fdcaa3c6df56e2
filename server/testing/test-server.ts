import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AnswerAt, AnswerTo, ReadPath, SentPath } from '#contract/accounts/account-operations.ts'
import { callServer } from '#contract/call-server.ts'
import type { AnswerOf, InputOf } from '#contract/operation.ts'
import type { ServerFunctions } from '#contract/server-functions.ts'
import { type RunningApp, startApp } from '../app.ts'
import { readSettings } from '../settings.ts'
import { createPostgres } from './create-postgres.ts'

/** The databases that the server's tests run on: always the embedded one, and PostgreSQL where a setting names one. */
export const testDatabases = ['sqlite', ...(process.env.TEST_DATABASE_URL ? ['postgres'] : [])] as const

export interface Question {
  token?: string
  /** The network address that the server sees. */
  from?: string
  headers?: Record<string, string>
}

interface Heard<Answer> {
  status: number
  answer: Answer
  /** The session that was opened, if any. */
  token: string
}

/** A server as pages ask it. */
export interface AskedServer {
  /** Asks the account service, as a page does: with something to send it is a POST. */
  ask<Path extends SentPath>(operation: Path, question: Question & { body: unknown }): Promise<Heard<AnswerTo<Path>>>
  ask<Path extends ReadPath>(operation: Path, question?: Question): Promise<Heard<AnswerAt<Path>>>
  /** Asks a shared room, as a page does; a refusal throws its sentence. */
  call<Name extends keyof ServerFunctions>(
    name: Name,
    data: InputOf<ServerFunctions[Name]>,
    question?: Question,
  ): Promise<AnswerOf<ServerFunctions[Name]>>
}

export interface TestServer extends AskedServer {
  app: RunningApp['app']
  settings: Record<string, string>
  close(): Promise<void>
}

type Send = (
  path: string,
  init: Omit<RequestInit, 'headers'> & { headers: Record<string, string> },
  question: Question,
) => Promise<Response>

/** Asks a server through whatever carries requests to it. */
export function askThrough(send: Send): AskedServer {
  const request = (path: string, init: RequestInit, question: Question) => {
    const headers = {
      ...(init.headers as Record<string, string> | undefined),
      ...(question.token && { authorization: `Bearer ${question.token}` }),
      ...question.headers,
    }
    return send(path, { ...init, headers }, question)
  }
  return {
    call(name, data, question = {}) {
      return callServer(name, data, async (path, init = {}) => request(path as string, init, question))
    },
    async ask(operation: string, { body, ...question }: Question & { body?: unknown } = {}) {
      const method = body === undefined ? 'GET' : 'POST'
      const init = { method, ...(body !== undefined && { body: JSON.stringify(body) }) }
      const response = await request(`/api/account/${operation}`, init, question)
      return {
        status: response.status,
        answer: await response.json(),
        token: response.headers.get('set-auth-token') ?? '',
      }
    },
  }
}

/** A server in a process of its own, which sees the network that each question names. */
export function askAt(origin: () => string): AskedServer {
  return askThrough((path, init, { from = '192.0.2.1' }) =>
    fetch(`${origin()}${path}`, { ...init, headers: { ...init.headers, 'x-forwarded-for': from } }),
  )
}

/** A server with a data folder and a database of its own. */
export async function startTestServer(
  database: string = 'sqlite',
  variables: Record<string, string> = {},
): Promise<TestServer> {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-'))
  const own = database === 'postgres' ? await createPostgres(process.env.TEST_DATABASE_URL ?? '') : undefined
  const settings = { DATA_DIR: folder, ...(own && { DATABASE_URL: own.url }), ...variables }
  const running = await startApp(readSettings(settings))
  return {
    ...askThrough(async (path, init, { from = '192.0.2.1' }) =>
      running.app.request(path, init, { incoming: { socket: { remoteAddress: from } } }),
    ),
    app: running.app,
    settings,
    async close() {
      await running.close()
      await own?.drop()
      await rm(folder, { recursive: true })
    },
  }
}

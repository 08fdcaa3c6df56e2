/*
 * Builds inputs out of the schemas of the operations, sends them to a running server as a
 * signed-in owner, and gathers the answers with status 500 or more. A refusal with a lower status
 * passes, since only a fault without a proper answer counts here. The whole suite runs once for
 * each kind of database, with a server and a rules service of its own.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { accountOperations } from '#contract/accounts/account-operations.ts'
import { serverFunctionPath } from '#contract/call-server.ts'
import type { Operations } from '#contract/operation.ts'
import { serverFunctions } from '#contract/server-functions.ts'
import { z } from '#model/base/schema.ts'
import { campaign } from '#model/testing/campaign.ts'
import { host, signUpOwner } from './testing/play.ts'
import { type RulesService, startRulesService } from './testing/rules-service.ts'
import { startTestServer, testDatabases, type TestServer } from './testing/test-server.ts'

type JsonSchema = z.core.JSONSchema.BaseSchema

/**
 * What a schema lets pass, with each of its choices at least once: the largest numbers, and texts with the character that
 * PostgreSQL doesn't know. Some fields have to be right, or nothing behind them is reached.
 */
function largest(schema: JsonSchema, known: Readonly<Record<string, unknown>>, name = ''): unknown[] {
  const choices = schema.anyOf ?? schema.oneOf
  // The field's name goes along into each choice, so that a known value is found there too.
  if (choices) return choices.flatMap((choice) => largest(choice as JsonSchema, known, name))
  if (schema.enum) return schema.enum
  if ('const' in schema) return [schema.const]
  // Comes after enums and constants, which keep their own values, and before the types, so that a
  // known code or token wins over a generated text.
  if (name in known) return [known[name]]
  switch (schema.type) {
    case 'object': {
      const fields = Object.entries(schema.properties ?? {}).map(
        ([field, inner]) => [field, largest(inner as JsonSchema, known, field)] as const,
      )
      // Choices are laid side by side, not combined: a field with three words beside a field with
      // one value gives three objects, with the single value in each. Without fields, the 1 still
      // gives one empty object.
      const most = Math.max(1, ...fields.map(([, values]) => values.length))
      return Array.from({ length: most }, (_, index) =>
        Object.fromEntries(fields.map(([field, values]) => [field, values[index] ?? values[0]])),
      )
    }
    case 'array':
      // One entry is repeated as often as the schema demands at least, or stands once if it
      // demands nothing; further choices of the entry aren't tried.
      return [Array(schema.minItems ?? 1).fill(largest(schema.items as JsonSchema, known)[0])]
    case 'integer':
    case 'number':
      return [schema.maximum ?? Number.MAX_VALUE]
    case 'boolean':
      return [true]
    case 'null':
      return [null]
    default:
      // A `minLength` of 3 gives `aaa` and the zero character, four in all. Texts with a pattern
      // get twenty plain letters instead.
      return [schema.pattern ? 'a'.repeat(20) : `${'a'.repeat(schema.minLength ?? 1)}\0`]
  }
}

describe.each(testDatabases)('any operation on %s', (kind) => {
  let rules: RulesService
  let server: TestServer
  let authorization = ''
  let known = {}
  beforeAll(async () => {
    // The rules service starts first because its origin goes into the server's settings; the owner
    // signs up before hosting because the campaign is hosted with that token.
    rules = await startRulesService()
    server = await startTestServer(kind, { VITE_OPEN_RULES_ORIGIN: rules.origin })
    const token = await signUpOwner(server)
    const { code, token: seatToken } = await host(server, campaign(), { token })
    authorization = `Bearer ${token}`
    known = { code, token: seatToken, purseId: 'ana', email: 'eve@example.org', portrait: '', contact_email: '' }
  })
  afterAll(async () => {
    await server.close()
    rules.close()
  })

  const ask = async (address: string, body?: unknown) => {
    const init = {
      headers: { authorization },
      ...(body !== undefined && { method: 'POST', body: JSON.stringify(body) }),
    }
    // A request made in this way has no connection behind it, so the remote address is handed in
    // beside it.
    const response = await server.app.request(address, init, { incoming: { socket: { remoteAddress: '192.0.2.1' } } })
    return { status: response.status, text: await response.text() }
  }
  // The schema of the input side describes what is sent, before anything is transformed. What JSON
  // Schema can't express becomes an empty schema instead of an error, and `largest` then gives a
  // text for it.
  const inputs = (operations: Operations) =>
    Object.entries(operations).flatMap(([name, { input }]) =>
      largest(z.toJSONSchema(input, { io: 'input', unrepresentable: 'any' }), known).map(
        (data) => [name, data] as const,
      ),
    )

  test('has a sentence for the largest values that it takes', async () => {
    const faults: unknown[] = []
    for (const [name, data] of inputs(accountOperations)) {
      // Signing out would end the session that the other questions rely on.
      if (name === 'POST auth/sign-out') continue
      const [method, path = ''] = name.split(' ')
      // Zero characters are taken out of the query, because an address that holds one is refused
      // as a whole and the operation would never be reached.
      const query = new URLSearchParams(Object.entries(data as object)).toString().replaceAll('%00', '')
      const address = `/api/account/${path.replace(/:\w+/, 'a')}`
      const { status, text } = await (method === 'GET' ? ask(`${address}?${query}`) : ask(address, data))
      if (status >= 500) faults.push([name, data, text])
    }
    for (const [name, data] of inputs(serverFunctions)) {
      const { status, text } = await ask(serverFunctionPath(name), { data })
      if (status >= 500) faults.push([name, data, text])
    }
    // Faults are gathered and compared at the end, so one run shows all of them with the input
    // that caused each.
    expect(faults).toEqual([])
  })

  test.each([
    'account/community/directory?q=%00',
    'account/community/profile/%00',
    'account/staff/members?q=%00',
    'room-image/%00/a',
    'portrait/%00',
  ])('an address with a character that no text has: %s', async (address) =>
    expect(await ask(`/api/${address}`)).toEqual({ status: 400, text: '{"error":"This address is unreadable."}' }),
  )
})

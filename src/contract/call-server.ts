import { Refusal } from '#model/base/refusal.ts'
import type { AnswerOf, InputOf, Operations } from './operation.ts'
import { sendInTime } from './send-in-time.ts'
import type { ServerFunctions } from './server-functions.ts'

/** Where a server function is posted to: its name, written as 64 hexadecimal digits. */
export function serverFunctionPath(name: string): string {
  const digits = Array.from(name, (letter) => letter.charCodeAt(0).toString(16)).join('')
  return `/_serverFn/${digits.padEnd(64, '0')}`
}

/**
 * Here a question shows its seat's secret, after the room where its address doesn't name that: the server knows whom it
 * counts for before the rest arrives.
 */
export const seatHeader = 'x-coinreckon-seat'

/** Here an answer says whose data it comes from: a seat is only known where it was given. */
export const serverHeader = 'x-coinreckon-server'

function headersOf(data: object): Record<string, string> {
  const { code, token }: { code?: unknown; token?: unknown } = 'campaign' in data ? Object(data.campaign) : data
  const asksFromSeat = typeof code === 'string' && typeof token === 'string'
  return { 'content-type': 'application/json', ...(asksFromSeat && { [seatHeader]: `${code} ${token}` }) }
}

/** The server's own no, in words for the user: what was asked has changed nothing there. */
export class ServerRefusal extends Refusal {
  readonly status: number

  constructor(sentence: string, status: number) {
    super(sentence)
    this.status = status
  }
}

type Read = {
  [Name in keyof ServerFunctions]: ServerFunctions[Name] extends { method: 'GET' } ? Name : never
}[keyof ServerFunctions]

/** Asks the server for one operation; a refusal throws with the server's own sentence, and so does a fault of its. */
export async function callServer<Name extends keyof Table & string, Table extends Operations = ServerFunctions>(
  name: Name,
  data: InputOf<Table[Name]>,
  send: typeof fetch = sendInTime,
): Promise<AnswerOf<Table[Name]>> {
  const [headers, body] = [headersOf(Object(data)), JSON.stringify({ data })]
  return answerOf(await send(serverFunctionPath(name), { method: 'POST', headers, body }))
}

/** The same for what is asked in the address. */
export async function readServer<Name extends Read>(
  name: Name,
  data: InputOf<ServerFunctions[Name]>,
  send: typeof fetch = sendInTime,
): Promise<AnswerOf<ServerFunctions[Name]>> {
  return answerOf(await send(`${serverFunctionPath(name)}?${new URLSearchParams({ data: JSON.stringify(data) })}`))
}

/** A proxy in front of the server that takes in less than the server itself says so in a page of its own. */
export const proxyLimit =
  'This is larger than what the proxy in front of the server lets through. Whoever runs the server can raise that limit.'

async function answerOf(response: Response) {
  const answer = await response.json().catch((error: unknown) => {
    throw response.status === 413 ? new ServerRefusal(proxyLimit, 413) : error
  })
  if (response.ok) return answer
  const message: unknown = answer?.message
  const sentence = typeof message === 'string' ? message : 'The server could not do this.'
  throw response.status < 500 ? new ServerRefusal(sentence, response.status) : new Error(sentence)
}

import { type OperationTable, type ServerFunctions, serverFunctionPath } from './server-functions.ts'

/** Asks the server for one operation; a refusal throws with the server's own sentence. */
export async function callServer<
  Name extends keyof Table & string,
  Table extends OperationTable<Table> = ServerFunctions,
>(name: Name, data: Table[Name]['in'], send: typeof fetch = fetch): Promise<Table[Name]['out']> {
  const response = await send(await serverFunctionPath(name), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ data }),
  })
  const answer: unknown = await response.json()
  if (response.ok) return answer
  const message = typeof answer === 'object' && answer !== null && 'message' in answer ? answer.message : undefined
  throw new Error(typeof message === 'string' ? message : 'The server could not do this.')
}
